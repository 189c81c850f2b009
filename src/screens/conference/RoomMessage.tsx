import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { AudioWaveform, type Peaks } from '../../core/ui/audio/AudioWaveform';
import { Icon } from '../../core/ui/Icon';
import { PlatformToggle } from '../../core/ui/PlatformToggle';
import type { ChatMessage } from '../../foundation/chatMessage';
import { sharesLastLine } from '../chat/bubbles/bodyKind';
import type { BubbleColors } from '../chat/bubbles/bubbleColors';
import type { ChatRow } from '../chat/bubbles/chatRow';
import { FileBody } from '../chat/bubbles/FileBody';
import { CustomMessageText } from '../chat/bubbles/messageLinks';
import { timeSpace } from '../chat/bubbles/messageTime';
import { mediaWidth, PictureBody, VideoBody } from '../chat/bubbles/PictureBody';
import { Sender } from '../chat/bubbles/Sender';
import { ToolbarButton } from '../chat/composing/ToolbarButton';
import { openFile } from './messageMenu';
import type { RoomScreen } from './RoomScreen';

interface RoomMessageProps {
  row: ChatRow;
  colors: BubbleColors;
  screen: RoomScreen;
  /** As large as the screen. */
  open(): void;
}

/** What a bubble says in a room: there, also who says it. */
export const RoomMessage = (props: RoomMessageProps): ReactElement => (
  <>
    <Sender row={props.row} contacts={props.screen} />
    <Content {...props} />
  </>
);

function Content({ colors, open, row, screen }: RoomMessageProps): ReactElement {
  const { currentMessage: message, transferProgress } = row;
  const { image, metadata, text, video } = message;
  const isComing = Object.hasOwn(transferProgress, message._id);
  if (!metadata.filename)
    return (
      <CustomMessageText text={text ?? ''} colors={colors} endSpace={sharesLastLine(message) ? timeSpace(row) : 0} />
    );
  if (metadata.call_recording) return <Recording message={message} colors={colors} />;
  if (image)
    return (
      <>
        <PictureBody
          width={mediaWidth(row.shortSide)}
          source={image}
          ratio={1}
          fit="cover"
          rotation={0}
          isComing={false}
          onSize={() => undefined}
        />
        {isComing ? <FileSwitch message={message} colors={colors} screen={screen} /> : null}
      </>
    );
  if (video && !isComing)
    return <VideoBody width={mediaWidth(row.shortSide)} still={null} onPlay={open} onMissing={() => undefined} />;
  return (
    <FileBody
      message={message}
      caption={text ?? ''}
      transfer={null}
      colors={colors}
      onDownload={() => undefined}
      onCancel={() => undefined}
    >
      <FileSwitch message={message} colors={colors} screen={screen} />
    </FileBody>
  );
}

/** Fetches what isn't on this phone, and stops what is on its way here. */
function FileSwitch({
  colors,
  message,
  screen,
}: Pick<RoomMessageProps, 'colors' | 'screen'> & { message: ChatMessage }): ReactElement {
  const { direction, metadata, pending } = message;
  const { local_url: path, progress } = metadata;
  if (direction === 'outgoing' && pending)
    return <Text style={{ color: colors.time }}>{`Uploading ${Number(progress ?? 0)} %`}</Text>;
  if (path && typeof progress !== 'number')
    return <ToolbarButton icon="open-in-app" label="Open file" color={colors.time} onPress={() => openFile(path)} />;
  return (
    <PlatformToggle
      label={typeof progress === 'number' ? `${progress} %` : 'Download'}
      labelStyle={{ color: colors.text }}
      value={typeof progress === 'number'}
      onValueChange={() => screen.visit.files.toggle(message)}
    />
  );
}

/** Both sides of a recorded conference. */
function Recording({ colors, message: { metadata } }: { message: ChatMessage; colors: BubbleColors }): ReactElement {
  const { l = [], r = [] } = metadata.peaks ?? {};
  const both = l.length > 0 && r.length > 0;
  const others = metadata.is_conference ? 'Participants' : 'Remote';
  return (
    <View style={styles.recording}>
      <View style={styles.title}>
        <Icon name="microphone-outline" size={18} color={colors.text} />
        <Text numberOfLines={1} style={{ color: colors.text }}>
          Recording
        </Text>
      </View>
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

const styles = StyleSheet.create({
  recording: { width: 236, padding: 8, gap: 4 },
  title: { flexDirection: 'row', alignItems: 'center', gap: 6 },
});
