import { type ReactElement, useCallback, useMemo, useRef, useState } from 'react';
import { StyleSheet, type TextInput, View } from 'react-native';
import type { PickedFile } from '../../conference/visit/RoomFiles';
import { darkMode } from '../../core/ui/darkMode';
import { shortSide } from '../../core/ui/screen';
import { VideoPlayer } from '../../core/ui/VideoPlayer';
import { ZoomViewer } from '../../core/ui/ZoomViewer';
import type { ChatMessage } from '../../foundation/chatMessage';
import { phone } from '../../platform/phone';
import type { MediaAnswer } from '../../platform/pickers';
import { Bubble } from '../chat/bubbles/Bubble';
import { bubbleFacts, bubblePropsAreEqual } from '../chat/bubbles/bubbleFacts';
import type { ChatRow, RowSettings } from '../chat/bubbles/chatRow';
import { DayLine } from '../chat/bubbles/DayLine';
import { ListButton } from '../chat/bubbles/ListButton';
import { SystemLine } from '../chat/bubbles/SystemLine';
import { composerColors } from '../chat/composing/composerColors';
import { MessageField } from '../chat/composing/MessageField';
import { ToolbarButton } from '../chat/composing/ToolbarButton';
import { InputToolbar } from '../chat/kit/InputToolbar';
import { MessageList } from '../chat/kit/MessageList';
import { openMessageMenu } from './messageMenu';
import { RoomMessage } from './RoomMessage';
import { transfersIn } from './roomTransfers';
import type { RoomScreen } from './RoomScreen';
import { useTyping } from './useTyping';

/** Then the newest message is out of sight. */
const FAR = 300;
const none = new Map<never, never>();

/** Of what chats between two people know, rooms have nothing. */
const settingsFor = (
  palette: RowSettings['palette'],
  side: number,
  transferProgress: RowSettings['transferProgress'],
): RowSettings => ({
  palette,
  shortSide: side,
  transferProgress,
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
  const { earlier, messages } = visit.chat;
  const side = shortSide();
  const rowSettings = useMemo(() => settingsFor(palette, side, transfersIn(messages)), [palette, side, messages]);
  const isTyping = useTyping(call);
  /** What the user looks at as large as the screen. */
  const [opened, open] = useState<ChatMessage | null>(null);
  const list = useRef<MessageList<RowSettings>>(null);
  const [isAway, setAway] = useState(false);
  const showNewest = (): void => list.current?.scrollToNewest();
  const noteDistance = useCallback((distance: number) => setAway(distance > FAR), []);
  const loadEarlier = useCallback(() => void visit.chat.loadEarlier(), [visit]);
  const renderRow = (row: ChatRow): ReactElement =>
    row.currentMessage.system ? (
      <SystemLine message={row.currentMessage} isDark={row.palette.isDark} onCall={null} />
    ) : (
      <Bubble
        {...row}
        renderMessageText={(drawn, colors) => (
          <RoomMessage row={drawn} colors={colors} screen={screen} open={() => open(drawn.currentMessage)} />
        )}
        onPress={(message) => (message.image ? open(message) : undefined)}
        onLongPress={(message) => openMessageMenu(message, visit.files)}
        scrollToMessage={() => undefined}
      />
    );
  return (
    <View role="region" aria-label="Conference chat" style={styles.pane}>
      <MessageList
        ref={list}
        messages={messages}
        settings={rowSettings}
        renderRow={renderRow}
        renderDay={(row) => <DayLine row={row} onJump={() => undefined} />}
        shouldUpdateRow={(before, now) => !bubblePropsAreEqual(bubbleFacts(before), bubbleFacts(now))}
        canLoadEarlier={earlier !== 'none'}
        isLoadingEarlier={earlier === 'coming'}
        onLoadEarlier={loadEarlier}
        isTyping={isTyping}
        onScroll={noteDistance}
      />
      {isAway ? (
        <View style={styles.newest}>
          <ListButton icon="format-vertical-align-bottom" label="Newest message" onPress={showNewest} />
        </View>
      ) : null}
      <Writing screen={screen} onSent={showNewest} />
      {opened?.image ? <Picture message={opened} close={() => open(null)} /> : null}
      {opened?.video ? <VideoPlayer source={opened.video} onClose={() => open(null)} /> : null}
    </View>
  );
}

const Picture = ({ close, message: { _id: id, image } }: { message: ChatMessage; close(): void }): ReactElement => (
  <ZoomViewer
    pictures={[{ id, source: image ?? null, rotation: 0, isComing: false, canFetch: false }]}
    startAt={id}
    onFetch={() => undefined}
    onClose={close}
  />
);

function Writing({ onSent, screen: { visit } }: { screen: RoomScreen; onSent(): void }): ReactElement {
  const [text, setText] = useState(visit.draft);
  const field = useRef<TextInput>(null);
  const { field: ground, icon } = composerColors();
  const write = (draft: string): void => {
    setText(draft);
    visit.write(draft);
  };
  const send = (): void => {
    if (!text.trim()) return;
    visit.chat.say(text.trim());
    write('');
    onSent();
  };
  const give = (file: PickedFile): Promise<void> => {
    onSent();
    return visit.files.share(file);
  };
  const share = async (picked: Promise<MediaAnswer>): Promise<void> => {
    const [asset] = (await picked).assets ?? [];
    if (asset) await give(asset);
  };
  const pickPhoto = (): void => void share(phone.pickers.library({ mediaType: 'photo' }));
  const takePhoto = (): void =>
    void share(phone.pickers.camera({ mediaType: 'photo', maxWidth: 2000, cameraType: 'front', saveToPhotos: true }));
  const pickDocument = async (): Promise<void> => {
    try {
      const [document] = await phone.pickers.documents({ mode: 'import' });
      if (document) await give({ uri: document.uri, fileName: document.name });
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
            onChange={write}
            onSend={send}
            onFocus={() => undefined}
          />
        </View>
      }
      send={
        <>
          <ToolbarButton icon="camera" label="Take a photo" color={icon} onPress={takePhoto} onHold={pickPhoto} />
          <ToolbarButton
            icon="paperclip"
            label="Share a photo"
            color={icon}
            onPress={pickPhoto}
            onHold={() => void pickDocument()}
            hint="Hold to share a document"
          />
          <ToolbarButton icon="send" label="Send" color={text.trim() ? '#2196F3' : icon} onPress={send} />
        </>
      }
    />
  );
}

const styles = StyleSheet.create({
  pane: { flex: 1 },
  newest: { position: 'absolute', right: 8, bottom: 80 },
  composer: { flex: 1, borderRadius: 22, paddingLeft: 14 },
});
