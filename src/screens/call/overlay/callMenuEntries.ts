import type { IconName } from '../../../core/ui/icons';
import { phone } from '../../../platform/phone';
import type { OverlayActions, OverlayFacts } from './CallOverlayProps';

export interface CallMenuItem {
  label: string;
  icon: IconName;
  disabled?: boolean;
  destructive?: boolean;
  run(): void;
}
export type CallMenuEntry = CallMenuItem | 'devices' | 'divider' | 'gap';

/** The home screen has to be there before it can open a dialog. */
const HOME_AFTER_MS = 150;

/** What the menu of the call bar offers, from top to bottom. */
export function callMenu(isEstablished: boolean, bar: OverlayFacts & OverlayActions): CallMenuEntry[] {
  const { goBackFunc, remotePeerSharing = false } = bar;
  const item = (
    label: string,
    icon: IconName,
    run: (() => void) | undefined,
    details: Pick<CallMenuItem, 'disabled' | 'destructive'> = {},
  ): CallMenuItem[] => (run ? [{ label, icon, run, ...details }] : []);
  /** The dialogs about places belong to the chat with the other side. */
  const inChat = (open: (() => void) | undefined): (() => void) | undefined =>
    open && goBackFunc
      ? () => {
          goBackFunc();
          phone.timers.after(HOME_AFTER_MS, open);
        }
      : open;

  const whilePeerShares = { disabled: remotePeerSharing };
  const canRequestScreen = isEstablished && bar.media === 'video' && !remotePeerSharing && !bar.screenSharing;
  const picture = [
    ...item(bar.enableMyVideo ? 'Hide mirror' : 'Show mirror', 'video', bar.toggleMyVideo, whilePeerShares),
    ...item('Toggle aspect ratio', 'video', bar.toggleAspectRatio),
    ...item('Swap video', 'camera-switch', bar.swapVideo, whilePeerShares),
    ...item((bar.showUsage ?? true) ? 'Hide bandwidth' : 'Show bandwidth', 'network', bar.toggleUsage, whilePeerShares),
    ...item('Switch to audio view', 'phone', bar.switchCallView, whilePeerShares),
  ];
  const toVideo = bar.callHasVideo ? item('Switch to video view', 'video', bar.switchCallView, whilePeerShares) : [];
  const groups: CallMenuEntry[][] = [
    isEstablished && bar.media === 'video' ? picture : [],
    [
      ...(isEstablished && bar.media !== 'video' ? toVideo : []),
      'devices',
      ...(bar.media === 'video' ? [] : item('Dialpad...', 'dialpad', bar.showDtmfFunc)),
      ...(isEstablished ? item('Media info...', 'information-outline', bar.showMediaInfo) : []),
    ],
    item('Chat...', 'chat', goBackFunc),
    [
      ...item('Share location...', 'map-marker', inChat(bar.shareLocationFromCall)),
      ...item('Request location', 'map-marker-question', inChat(bar.requestLocationFromCall)),
      ...(canRequestScreen
        ? item(
            bar.screenRequestPending ? 'Requesting screen…' : 'Request screen',
            'monitor-share',
            bar.requestScreenShare,
            { disabled: bar.screenRequestPending ?? false },
          )
        : []),
    ],
    ['gap', ...item('Hangup', 'phone-hangup', bar.hangupCall, { destructive: true })],
  ];
  return groups.filter((group) => group.length > 0).flatMap((group, place) => (place ? ['divider', ...group] : group));
}
