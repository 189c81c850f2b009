import { type ReactElement, useMemo, useRef, useState } from 'react';
import { StyleSheet, type TextInput, View } from 'react-native';
import { Text } from 'react-native-paper';
import { AudioWaveform, type Peaks } from '../../core/ui/audio/AudioWaveform';
import { darkMode } from '../../core/ui/darkMode';
import { PlatformToggle } from '../../core/ui/PlatformToggle';
import { showThemedAlert, type ThemedAlertButton } from '../../core/ui/themedAlert';
import type { ChatMessage } from '../../foundation/chatMessage';
import { html2text } from '../../foundation/html';
import { copyToClipboard } from '../../foundation/texts';
import { phone } from '../../platform/phone';
import { Bubble } from '../chat/bubbles/Bubble';
import { bodyKind } from '../chat/bubbles/bodyKind';
import type { BubbleColors } from '../chat/bubbles/bubbleColors';
import { bubbleFacts, bubblePropsAreEqual } from '../chat/bubbles/bubbleFacts';
import type { ChatRow, RowSettings } from '../chat/bubbles/chatRow';
import { DayLine } from '../chat/bubbles/DayLine';
import { FileBody } from '../chat/bubbles/FileBody';
import { CustomMessageText } from '../chat/bubbles/messageLinks';
import { PictureBody } from '../chat/bubbles/PictureBody';
import { SystemLine } from '../chat/bubbles/SystemLine';
import { composerColors } from '../chat/composing/composerColors';
import { MessageField } from '../chat/composing/MessageField';
import { ToolbarButton } from '../chat/composing/ToolbarButton';
import { InputToolbar } from '../chat/kit/InputToolbar';
import { MessageList } from '../chat/kit/MessageList';
import type { RoomScreen } from './RoomScreen';
import { useTyping } from './useTyping';

const none = new Map<never, never>();

/** Of what chats between two people know, rooms have nothing. */
const settingsFor = (palette: RowSettings['palette']): RowSettings => ({
  palette,
  orderBy: 'timestamp',
  dayLines: 'names',
  today: new Date().toDateString(),
  peer: null,
  isRoom: true,
  canReply: false,
  replyTargetId: null,
  focusedMessageId: null,
  fullSize: false,
  messagesById: none,
  quotedById: none,
  replyMessages: none,
  mediaLabels: none,
  imageGroups: none,
  audioDurations: none,
  transferProgress: {},
  locationData: {},
  localOwnerCoordsByMid: {},
  mirrorRole: null,
  shareRows: [],
  names: '',
  hasBeenSeen: new Set(),
});

/** What is said and shared in the room. */
export function ChatPane(screen: RoomScreen): ReactElement {
  const { call, visit } = screen;
  const palette = darkMode.getTheme();
  const rowSettings = useMemo(() => settingsFor(palette), [palette]);
  const isTyping = useTyping(call);
  const renderRow = (row: ChatRow): ReactElement =>
    row.currentMessage.system ? (
      <SystemLine message={row.currentMessage} isDark={row.palette.isDark} onCall={null} />
    ) : (
      <Bubble
        {...row}
        renderMessageText={(drawn, colors) => <Body row={drawn} colors={colors} screen={screen} />}
        onPress={() => undefined}
        onLongPress={(message) => openMenu(message, screen)}
        scrollToMessage={() => undefined}
        onResend={() => undefined}
      />
    );
  return (
    <View role="region" aria-label="Conference chat" style={styles.pane}>
      <MessageList
        messages={visit.chat.messages}
        settings={rowSettings}
        renderRow={renderRow}
        renderDay={(row) => <DayLine row={row} onJump={() => undefined} />}
        shouldUpdateRow={(before, now) => !bubblePropsAreEqual(bubbleFacts(before), bubbleFacts(now))}
        isTyping={isTyping}
      />
      <Writing screen={screen} />
    </View>
  );
}

function Body({ colors, row, screen }: { row: ChatRow; colors: BubbleColors; screen: RoomScreen }): ReactElement {
  const { currentMessage: message } = row;
  const { image, metadata, text } = message;
  const caption = text ?? '';
  const { files } = screen.visit;
  switch (bodyKind(message)) {
    case 'image':
      return (
        <PictureBody source={image ?? null} ratio={4 / 3} rotation={0} isComing={false} onSize={() => undefined} />
      );
    case 'audio':
      return metadata.peaks ? <Recording message={message} colors={colors} /> : <Text>{caption}</Text>;
    case 'video':
    case 'file': {
      const progress = (metadata as { progress?: number | null }).progress ?? null;
      const isHere = Boolean(metadata.local_url) && progress === null;
      return (
        <FileBody
          message={message}
          caption={caption}
          transfer={null}
          colors={colors}
          onDownload={() => files.toggle(message)}
          onCancel={() => files.toggle(message)}
        >
          {isHere ? (
            <ToolbarButton
              icon="open-in-app"
              label="Open file"
              color={colors.time}
              onPress={() => openFile(metadata.local_url!)}
            />
          ) : message.direction === 'outgoing' && message.pending ? (
            <Text style={{ color: colors.time }}>{`Uploading ${progress ?? 0} %`}</Text>
          ) : (
            <PlatformToggle
              label={progress === null ? 'Download' : `${progress} %`}
              value={progress !== null}
              onValueChange={() => files.toggle(message)}
            />
          )}
        </FileBody>
      );
    }
    default:
      return <CustomMessageText text={caption} colors={colors} endSpace={0} />;
  }
}

/** Both sides of a recorded conference. */
function Recording({ colors, message: { metadata } }: { message: ChatMessage; colors: BubbleColors }): ReactElement {
  const { l = [], r = [] } = metadata.peaks ?? {};
  const both = l.length > 0 && r.length > 0;
  const others = metadata.is_conference ? 'Participants' : 'Remote';
  return (
    <View style={styles.recording}>
      <Text numberOfLines={1} style={{ color: colors.text }}>
        Recording
      </Text>
      {r.length > 0 ? <Wave peaks={{ l, r }} channel="r" color="#2196F3" label={both ? others : ''} /> : null}
      {l.length > 0 ? <Wave peaks={{ l, r }} channel="l" color="#43A047" label={both ? 'Local' : ''} /> : null}
    </View>
  );
}

interface WaveProps {
  peaks: Peaks;
  channel: 'l' | 'r';
  color: string;
  label: string;
}
const Wave = ({ color, ...wave }: WaveProps): ReactElement => (
  <AudioWaveform {...wave} width={220} height={28} barCount={60} unplayedColor={color} labelColor={color} />
);

function Writing({ screen: { visit } }: { screen: RoomScreen }): ReactElement {
  const [text, setText] = useState('');
  const field = useRef<TextInput>(null);
  const { field: ground, icon } = composerColors();
  const send = (): void => {
    if (!text.trim()) return;
    visit.chat.say(text.trim());
    setText('');
  };
  const pick = async (from: 'camera' | 'library'): Promise<void> => {
    const options =
      from === 'camera' ? { mediaType: 'photo' as const, maxWidth: 2000 } : { mediaType: 'photo' as const };
    const { assets } = await phone.pickers[from](options);
    const [asset] = assets ?? [];
    if (asset?.uri) await visit.files.share({ ...asset, uri: asset.uri });
  };
  const pickDocument = async (): Promise<void> => {
    try {
      const [document] = await phone.pickers.documents({ mode: 'import' });
      if (document) await visit.files.share({ uri: document.uri, fileName: document.name });
    } catch (error) {
      console.log('User cancelled file picker', (error as Error).message);
    }
  };
  return (
    <InputToolbar
      action={null}
      composer={
        <View style={[styles.composer, { backgroundColor: ground }]}>
          <MessageField
            field={field}
            text={text}
            placeholder="Type a message..."
            isEditable
            onChange={setText}
            onSend={send}
            onFocus={() => undefined}
          />
        </View>
      }
      send={
        <>
          <ToolbarButton
            icon="camera"
            label="Take a photo"
            color={icon}
            onPress={() => void pick('camera')}
            onHold={() => void pick('library')}
          />
          <ToolbarButton
            icon="paperclip"
            label="Share a photo"
            color={icon}
            onPress={() => void pick('library')}
            onHold={() => void pickDocument()}
            hint="Hold to share a document"
          />
          <ToolbarButton icon="send" label="Send" color={text.trim() ? '#2196F3' : icon} onPress={send} />
        </>
      }
    />
  );
}

/** What can be done with one message. */
function openMenu(message: ChatMessage, { visit }: RoomScreen): void {
  const { contentType, html, metadata, text } = message;
  if (!text) return;
  const path = metadata.local_url;
  const buttons: ThemedAlertButton[] = [
    {
      text: 'Copy',
      onPress: () => copyToClipboard(html || contentType === 'text/html' ? html2text(html || text) : text),
    },
    ...(path ? [{ text: 'Open', onPress: () => openFile(path) }] : []),
    ...(metadata.transfer_id
      ? [{ text: 'Delete', style: 'destructive' as const, onPress: () => void visit.files.remove(message) }]
      : []),
    { text: 'Cancel', style: 'cancel' },
  ];
  showThemedAlert('Message', text, buttons);
}

const openFile = (path: string): void =>
  void phone.sharing.view(path, { showOpenWithDialog: true }).catch(() => undefined);

const styles = StyleSheet.create({
  pane: { flex: 1 },
  composer: { flex: 1, borderRadius: 22, paddingLeft: 14 },
  recording: { width: 236, padding: 8, gap: 4 },
});
