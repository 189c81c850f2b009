import { type ReactElement, type ReactNode, useRef, useState } from 'react';
import { Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { ActivityIndicator, Text } from 'react-native-paper';
import { AudioWaveform } from '../../../core/ui/audio/AudioWaveform';
import { MicSpectrumBars } from '../../../core/ui/audio/MicSpectrumBars';
import { VuMeter } from '../../../core/ui/audio/VuMeter';
import { DialogButton } from '../../../core/ui/DialogButton';
import { fixedWidthFont } from '../../../core/ui/fixedWidthFont';
import { Icon } from '../../../core/ui/Icon';
import { PopupMenu, PopupMenuItem } from '../../../core/ui/PopupMenu';
import { useModalColors } from '../../../core/ui/paperTheme';
import { useBackButton } from '../../../core/ui/screen';
import type { Microphone } from '../../../foundation/audioDeviceNames';
import { darkMode } from '../../../core/ui/darkMode';
import { Pulsing } from '../../home/Pulsing';
import type { VoiceMemo } from './keptMemos';
import { elapsedText } from './memoPeaks';
import type { RecordInput } from './memoStart';
import { Levels } from './MessagePlayer';
import { PlayerControls, SOUND_WIDTH } from './PlayerControls';

interface PanelProps {
  title: string;
  /** On a low screen, all of it has its place between the bars. */
  isLow?: boolean;
  children: ReactNode;
}

function Panel({ children, isLow = false, title }: PanelProps): ReactElement {
  const { background, textPrimary } = darkMode.getTheme();
  return (
    <ScrollView
      style={[styles.panel, { backgroundColor: background }]}
      contentContainerStyle={[styles.content, isLow && styles.low]}
    >
      <Text role="heading" style={[styles.title, { color: textPrimary }]}>
        {title}
      </Text>
      {children}
    </ScrollView>
  );
}

interface ArmedPanelProps {
  inputs: readonly RecordInput[];
  input: RecordInput;
  isStarting: boolean;
  onChoose(input: RecordInput): void;
  onStart(): void;
  onCancel(): void;
}

/** Before the microphone opens. */
export function ArmedPanel({ isStarting, onCancel, onStart, ...choice }: ArmedPanelProps): ReactElement {
  useBackButton(true, onCancel);
  const { textSecondary } = useModalColors();
  return (
    <Panel title="Audio recording">
      {isStarting ? (
        <>
          <ActivityIndicator size="large" />
          <Text style={{ color: textSecondary }}>Starting…</Text>
        </>
      ) : (
        <>
          <Text style={{ color: textSecondary }}>Input device</Text>
          <InputChoice {...choice} />
          <DialogButton icon="microphone" label="Start recording" onPress={onStart} />
          <DialogButton mode="text" label="Cancel" onPress={onCancel} />
        </>
      )}
    </Panel>
  );
}

function InputChoice({
  input,
  inputs,
  onChoose,
}: Pick<ArmedPanelProps, 'input' | 'inputs' | 'onChoose'>): ReactElement {
  const { textPrimary, textSecondary } = useModalColors();
  const [isOpen, setOpen] = useState(false);
  const button = useRef<View>(null);
  if (inputs.length < 2) return <InputName input={input} color={textSecondary} />;
  return (
    <>
      <Pressable
        ref={button}
        role="button"
        aria-label={`Input device: ${input.name}`}
        onPress={() => setOpen(true)}
        style={[styles.choice, { borderColor: textSecondary }]}
      >
        <InputName input={input} color={textPrimary} />
        <Icon name="chevron-down" size={20} color={textPrimary} />
      </Pressable>
      <PopupMenu visible={isOpen} anchor={button} label="Input device" onDismiss={() => setOpen(false)}>
        {inputs.map((one) => (
          <PopupMenuItem
            key={one.id}
            icon={one.icon}
            label={one === input ? `✓ ${one.name}` : one.name}
            onPress={() => {
              setOpen(false);
              onChoose(one);
            }}
          />
        ))}
      </PopupMenu>
    </>
  );
}

const InputName = ({ color, input }: { input: Microphone; color: string }): ReactElement => (
  <View style={styles.input}>
    <Icon name={input.icon} size={20} color={color} />
    <Text style={{ color }}>{input.name}</Text>
  </View>
);

interface RecordingPanelProps {
  input: Microphone;
  /** 0 to 1. */
  level: number;
  elapsedMs: number;
  isLow: boolean;
  /** What was said until then waits to be sent. */
  onStop(): void;
}

/** The microphone is open, and nobody can miss it. */
export function RecordingPanel({ elapsedMs, input, isLow, level, onStop }: RecordingPanelProps): ReactElement {
  useBackButton(true, onStop);
  const { textSecondary } = useModalColors();
  return (
    <Panel title="Recording audio" isLow={isLow}>
      <VuMeter level={level} label="Recording" width={280} />
      <MicSpectrumBars active width={280} height={64} />
      <View style={[styles.facts, isLow && styles.sideways]}>
        <InputName input={input} color={textSecondary} />
        <View role="timer" style={styles.input}>
          <Pulsing>
            <Icon name="record-circle" size={24} color={RED} />
          </Pulsing>
          <Text style={[styles.elapsed, fixedWidthFont()]}>{elapsedText(elapsedMs)}</Text>
        </View>
      </View>
    </Panel>
  );
}

interface WaitingPanelProps {
  memo: VoiceMemo;
  /** Percent. */
  progress: number;
  isPlaying: boolean;
  isLow: boolean;
  onHold(): void;
  onDrag(percent: number): void;
  onSeek(percent: number): void;
  onToggle(): void;
}

/** It can be heard before it leaves. */
export function WaitingPanel({ memo, ...player }: WaitingPanelProps): ReactElement {
  const { isDark } = useModalColors();
  return (
    <Panel title="Audio recording ready" isLow={player.isLow}>
      <PlayerControls {...player} spectrum={memo.spectrum} spectrumHeight={40} duration={memo.duration}>
        <AudioWaveform
          peaks={{ l: memo.peaks, r: [] }}
          channel="l"
          progress={player.progress}
          width={SOUND_WIDTH}
          height={28}
          barCount={60}
          unplayedColor={isDark ? 'rgba(255,255,255,0.35)' : 'rgba(0,0,0,0.25)'}
        />
        <Levels />
      </PlayerControls>
    </Panel>
  );
}

const RED = '#F44336';

const styles = StyleSheet.create({
  panel: { flexGrow: 0, flexShrink: 1 },
  content: { alignItems: 'center', gap: 12, paddingVertical: 12, paddingHorizontal: 16 },
  low: { gap: 4, paddingVertical: 4 },
  title: { fontSize: 18, lineHeight: 24, fontWeight: '600' },
  choice: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 44,
    paddingHorizontal: 16,
    borderWidth: 1,
    borderRadius: 22,
  },
  input: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  facts: { alignItems: 'center', gap: 12 },
  sideways: { flexDirection: 'row', gap: 32 },
  elapsed: { color: RED, fontSize: 18, lineHeight: 24 },
});
