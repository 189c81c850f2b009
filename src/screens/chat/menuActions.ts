import type { ChatMessage } from '../../foundation/chatMessage';
import { timestampedLog } from '../../foundation/log';
import { extractLocationLink } from '../../foundation/mapLinks';
import { phone } from '../../platform/phone';
import type { ChatBox } from './ChatBox';
import type { MenuAction } from './menuChoices';
import { meetingRequestIn, placeOf, shareIdOf } from './placeActions';
import { plainText } from './plainText';

type Act = (chat: ChatBox, message: ChatMessage) => unknown;

/** What each entry of a message's menu does. */
export const menuActions: Record<MenuAction, Act> = {
  reply: (chat, message) => chat.replyMessage(message),
  edit: (chat, message) => chat.setState({ message }),
  showPicture: (chat, message) => chat.onImagePress(message),
  showHtml: (chat, message) => chat._showFullScreenHtml(message),
  copy: (_, message) => phone.sharing.copyText(copied(message)),
  open: (chat, message) => chat._openFromMenu(message),
  delete: (chat, message) => chat._askToDelete(message),
  resend: (chat, message) => chat.resendFailedMessage(message),
  pin: ({ props }, { _id }) => props.pinMessage(_id),
  unpin: ({ props }, { _id }) => props.unpinMessage(_id),
  forward: (chat, message) => chat._forward(message),
  share: (chat, message) => chat.handleShare(message),
  email: (chat, message) => chat.handleShare(message, true),
  download: (chat, message) => chat.downloadFile(message),
  cancel: () => undefined,

  sharePlace: (chat, message) => chat._sharePlace(message),
  shareTrack: (chat, message) => chat._exportTrack(message),
  openTrack: (chat, message) => chat._openTrackInMaps(message),
  acceptMeeting(chat, message) {
    const request = meetingRequestIn(message, chat._peerAddress());
    return request && chat.props.promptMeetingRequest(request);
  },
  rejectMeeting(chat, message) {
    const request = meetingRequestIn(message, chat._peerAddress());
    return request && chat.props.rejectMeetingRequest(request);
  },
  pauseShare: (chat, message) => chat.props.pauseLocationShare(chat._peerAddress(), shareIdOf(message)),
  resumeShare: (chat, message) =>
    chat.props.resumeLocationShare(chat._peerAddress(), shareIdOf(message), message.metadata),
  meetThere(chat, { text }) {
    const link = extractLocationLink(text);
    if (!link) return;
    timestampedLog('[location] kebab: Meet me there →', link.type);
    return chat.props.meetMeAt(chat._peerAddress(), link);
  },
};

function copied(message: ChatMessage): string {
  const place = placeOf(message);
  return place ? `${place.latitude}, ${place.longitude}` : plainText(message);
}
