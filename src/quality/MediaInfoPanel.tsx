import { type ReactElement, type ReactNode, useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { DialogButton } from '../core/ui/DialogButton';
import { DialogCard } from '../core/ui/DialogCard';
import { DialogWindow } from '../core/ui/DialogWindow';
import { fixedWidthFont } from '../core/ui/fixedWidthFont';
import { useModalColors } from '../core/ui/paperTheme';
import type { AnyCall } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { type MediaLine, type MediaSnapshot, snapshotMedia } from './mediaLines';
import type { QosSnapshot } from './QosRun';
import { qosStats } from './qosStats';

const STUCK =
  'ZRTP handshake completed and SRTP is installed on both sides, but no inbound RTP has arrived for over 5 s. Audio will be silent until media flows. Likely: (a) peer never sent media; (b) peer aborted encryptor install; (c) Janus dropped the stream; (d) DTLS-SRTP unwrap failing on the Janus→mobile leg.';
/** A reading that hangs holds up the next ones for so long. */
const PATIENCE_MS = 5000;

export interface MediaInfoPanelProps {
  call: AnyCall | null;
  visible: boolean;
  onClose(): void;
  mediaStuck?: boolean;
}

/** For a call that is silent: whether packets come and go, and by which way. */
export function MediaInfoPanel({ visible, onClose, ...about }: MediaInfoPanelProps): ReactElement {
  return (
    <DialogWindow visible={visible} onBack={onClose} onBackdropPress={onClose}>
      {visible ? <Panel {...about} onClose={onClose} /> : null}
    </DialogWindow>
  );
}

interface Reading {
  media: MediaSnapshot | null;
  qos: QosSnapshot | null;
}

function useReadings(call: AnyCall | null): Reading {
  const [reading, setReading] = useState<Reading>({ media: null, qos: null });
  useEffect(() => {
    let isOver = false;
    let since = 0;
    const refresh = async (): Promise<void> => {
      if (since && Date.now() - since < PATIENCE_MS) return;
      since = Date.now();
      const media = await snapshotMedia(call);
      since = 0;
      if (media && !isOver) setReading({ media, qos: qosStats.getLastQosSnapshot() });
    };
    void refresh();
    const timer = phone.timers.every(1000, () => void refresh());
    return () => {
      isOver = true;
      phone.timers.cancel(timer);
    };
  }, [call]);
  return reading;
}

const tones = { good: '#2e9d57', bad: '#d43c3c', weak: '#c77700' } as const;
type Tone = keyof typeof tones | undefined;

function Panel({ call, mediaStuck = false, onClose }: Omit<MediaInfoPanelProps, 'visible'>): ReactElement {
  const { media, qos } = useReadings(call);
  const { textSecondary } = useModalColors();
  return (
    <DialogCard title="Media info" buttons={<DialogButton label="Close" onPress={onClose} />}>
      {mediaStuck ? (
        <View role="alert" style={styles.warning}>
          <Text style={styles.warningTitle}>⚠ Media stuck</Text>
          <Text style={styles.warningText}>{STUCK}</Text>
        </View>
      ) : null}
      {media ? (
        <>
          <Flow media={media} />
          <Sampler qos={qos} />
          <Plumbing media={media} />
          <Lines title="Local SDP m-lines (port → IP)" lines={media.localMedia} />
          <Lines title="Remote SDP m-lines (port → IP)" lines={media.remoteMedia} />
          <Text style={[styles.note, { color: textSecondary }]}>
            {`Captured ${new Date(media.capturedAt).toLocaleTimeString()} — refreshes every 1 s while open.`}
          </Text>
        </>
      ) : (
        <Text style={[styles.note, { color: textSecondary }]}>
          Media snapshot not yet available — waiting for first poll…
        </Text>
      )}
    </DialogCard>
  );
}

function Section({ children, note, title }: { children: ReactNode; note?: string; title: string }): ReactElement {
  const { textPrimary, textSecondary } = useModalColors();
  return (
    <View role="group" aria-label={title} style={styles.section}>
      <Text style={[styles.heading, { color: textPrimary }]}>{title}</Text>
      {note ? <Text style={[styles.note, { color: textSecondary }]}>{note}</Text> : null}
      {children}
    </View>
  );
}

function Line({ children, tone }: { children: string; tone?: Tone }): ReactElement {
  const { textPrimary } = useModalColors();
  return <Text style={[styles.data, fixedWidthFont(), { color: tone ? tones[tone] : textPrimary }]}>{children}</Text>;
}

const Flow = ({ media: { inbound, outbound } }: { media: MediaSnapshot }): ReactElement => (
  <Section title="Audio actually flowing?" note="These counters only move when real RTP audio is decoded.">
    <Line>Incoming</Line>
    {inbound.length > 0 ? (
      inbound.map(({ bytes, codec, jitter, kind, lost, packets }, place) => (
        <Line key={place} tone={packets > 0 ? 'good' : 'bad'}>
          {`${kind} pkts=${packets} bytes=${bytes} lost=${lost} jitter=${jitter ?? '?'} codec=${codec}`}
        </Line>
      ))
    ) : (
      <Line tone="bad">(no inbound-rtp reports — peer never sent media)</Line>
    )}
    <Line>Outgoing</Line>
    {outbound.length > 0 ? (
      outbound.map(({ bytes, codec, kind, packets }, place) => (
        <Line key={place} tone={packets > 0 ? 'good' : 'weak'}>
          {`${kind} pkts=${packets} bytes=${bytes} codec=${codec}`}
        </Line>
      ))
    ) : (
      <Line>(no outbound-rtp reports)</Line>
    )}
  </Section>
);

export function toneOfRate(rate: string): Tone {
  if (!/^\d+$/.test(rate)) return undefined;
  return Number(rate) === 0 ? 'bad' : Number(rate) >= 40 ? 'good' : 'weak';
}

const Sampler = ({ qos }: { qos: QosSnapshot | null }): ReactElement => (
  <Section title="QoS sampler (last [qos] STATS)">
    {qos ? (
      <>
        <Line>{`${qos.local} <-> ${qos.remote}`}</Line>
        <Line tone={toneOfRate(qos.ppsRecv)}>
          {`pps_recv=${qos.ppsRecv}${qos.ppsRecv === '0' ? '  (no audio arriving)' : ''}`}
        </Line>
        <Line>{`loss_out=${qos.lossOut}%  loss_in=${qos.lossIn}%`}</Line>
        <Line>{`conceal=${qos.concealPct}%  jb_delay=${qos.jbDelayMs}ms  jb_flushes=${qos.jbFlushesDelta}`}</Line>
        <Line>{`rtt=${qos.rttMs}ms`}</Line>
        <Age since={qos.capturedAt} />
      </>
    ) : (
      <Line>(waiting for first qos sample — first one lands ~5 s after call established)</Line>
    )}
  </Section>
);

/** Drawn again with every reading. */
function Age({ since }: { since: number }): ReactElement {
  // oxlint-disable-next-line react-hooks/purity
  const seconds = Math.round((Date.now() - since) / 1000);
  return <Line>{`sample age: ${seconds}s (qos sampler refreshes every 5 s)`}</Line>;
}

const Plumbing = ({ media }: { media: MediaSnapshot }): ReactElement => (
  <Section
    title="Network plumbing (not media)"
    note="Includes STUN keepalives + DTLS. NOT the same as audio bytes — these grow even when the call is silent."
  >
    <Line>{`ICE state: ${media.iceConnectionState}`}</Line>
    <Line>{`transport rx=${media.transportBytesReceived} tx=${media.transportBytesSent}`}</Line>
    {media.pairs.length > 0 ? (
      media.pairs.map(({ id, nominated, received, rtt, sent, state }) => (
        <Line key={id}>
          {`${nominated ? '★ ' : '  '}${state} rx=${received} tx=${sent} rtt=${rtt === null ? '?' : `${rtt}s`}`}
        </Line>
      ))
    ) : (
      <Line>(no candidate pairs)</Line>
    )}
  </Section>
);

const codecsOf = ({ codecs, payloads }: MediaLine): string =>
  codecs.map(({ name, pt }) => `${pt}:${name}`).join(', ') || payloads.join(',') || '(none)';

const Lines = ({ lines, title }: { lines: readonly MediaLine[]; title: string }): ReactElement => (
  <Section title={title}>
    {lines.length > 0 ? (
      lines.map((line, place) => (
        <View key={place}>
          <Line>{`${line.kind} ${line.addr}:${line.port}${line.direction ? ` [${line.direction}]` : ''}`}</Line>
          <Line>{`proto=${line.proto}${line.rtcp ? `  rtcp=${line.rtcp}` : ''}`}</Line>
          <Line>{`codecs: ${codecsOf(line)}`}</Line>
        </View>
      ))
    ) : (
      <Line>(none)</Line>
    )}
  </Section>
);

const styles = StyleSheet.create({
  section: { gap: 2 },
  heading: { fontSize: 14, lineHeight: 20, fontWeight: 'bold' },
  note: { fontSize: 12, lineHeight: 17 },
  data: { fontSize: 12, lineHeight: 17 },
  warning: { backgroundColor: '#fff3d6', borderRadius: 8, padding: 10 },
  warningTitle: { color: '#7a4b00', fontWeight: 'bold' },
  warningText: { color: '#5c3a00', fontSize: 13, lineHeight: 18 },
});
