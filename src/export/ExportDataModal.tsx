import { type ReactElement, useEffect, useEffectEvent, useState } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { ActivityIndicator, Text } from 'react-native-paper';
import { Dialog } from '../core/ui/Dialog';
import { DialogButton } from '../core/ui/DialogButton';
import { fixedWidthFont } from '../core/ui/fixedWidthFont';
import { useModalColors } from '../core/ui/paperTheme';
import { QrCode } from '../core/ui/QrCode';
import { copyToClipboard } from '../foundation/texts';
import type { DataSource } from './exportDataProvider';
import { exportServer, type ExportStatus } from './exportServer';

export interface ExportDataModalProps {
  show: boolean;
  close(): void;
  accountId: string;
  userAgent: string;
  exportSource(): Promise<DataSource>;
  announceDataExport(server: string, key: string, enc: string): Promise<void>;
  beginDnd(): Promise<void>;
  endDnd(): Promise<void>;
}

/** While it shows, others in the same network can read what the account holds on this phone. */
export function ExportDataModal(props: ExportDataModalProps): ReactElement {
  const { show, close, accountId, userAgent } = props;
  const [status, setStatus] = useState<ExportStatus | null>(null);
  const [error, setError] = useState('');
  const [copied, setCopied] = useState('');

  const open = useEffectEvent(async (isOpen: () => boolean) => {
    setStatus(null);
    setError('');
    setCopied('');
    props.beginDnd().catch(() => undefined);
    exportServer.onStatus((now) => isOpen() && setStatus(now));
    try {
      const source = await props.exportSource();
      if (!isOpen()) return;
      const started = await exportServer.start({ accountId, userAgent, source });
      if (!isOpen() || !started.running) return;
      setStatus(started);
      void props.announceDataExport(started.httpUrl ?? '', started.deviceKey ?? '', started.enc ?? '');
    } catch (failure) {
      if (isOpen()) setError((failure as Error).message || 'Could not start the export server.');
    }
  });
  const end = useEffectEvent(() => {
    exportServer.onStatus(null);
    void exportServer.stop();
    props.endDnd().catch(() => undefined);
  });
  useEffect(() => {
    if (!show) return;
    let isOpen = true;
    void Promise.resolve(() => isOpen).then(open);
    return () => {
      isOpen = false;
      end();
    };
  }, [show, accountId, userAgent]);

  const isRunning = status?.running === true;
  const copy = (what: string, text: string | null): void => {
    if (text && copyToClipboard(text)) setCopied(`${what} copied`);
  };
  return (
    <Dialog
      visible={show}
      title="Data export"
      onBack={close}
      onBackdropPress={close}
      buttons={<DialogButton label={isRunning ? 'Stop' : 'Close'} onPress={close} />}
    >
      {error ? <Failure>{error}</Failure> : null}
      {!isRunning && !error ? (
        <View style={styles.waiting}>
          <ActivityIndicator />
          <Text style={styles.hint}>Starting secure server…</Text>
        </View>
      ) : null}
      {isRunning ? <Running status={status} copied={copied} copy={copy} /> : null}
    </Dialog>
  );
}

function Failure({ children }: { children: string }): ReactElement {
  const { danger } = useModalColors();
  return <Text style={[styles.hint, { color: danger }]}>{children}</Text>;
}

interface RunningProps {
  status: ExportStatus;
  copied: string;
  copy(what: string, text: string | null): void;
}

function Running({ status, copied, copy }: RunningProps): ReactElement {
  const { url, token, tls, requests } = status;
  const { link, textSecondary } = useModalColors();
  return (
    <>
      <Copied
        label="Open in your browser"
        hint={tls ? 'Tap to copy · accept the certificate warning' : 'Tap to copy'}
        onPress={() => copy('Address', url)}
      >
        <Text style={styles.address}>{url}</Text>
      </Copied>
      <Copied label="Auth key" hint="Tap to copy" onPress={() => copy('Auth key', token)}>
        <Text style={[styles.key, fixedWidthFont()]}>{token}</Text>
      </Copied>
      <Text role="status" style={[styles.hint, styles.keepsHeight]}>
        {copied}
      </Text>
      <View style={styles.code}>
        <QrCode value={`${url}/?token=${token}`} size={120} label="Code that opens the page signed in" />
      </View>
      <Text style={[styles.hint, { color: textSecondary }]}>
        Scan with another phone&apos;s camera to open and sign in automatically
      </Text>
      <Text role="status" style={[styles.hint, requests > 0 && [styles.bold, { color: link }]]}>
        {requests > 0 ? `Connected · ${requests} request(s)` : 'Waiting for a connection…'}
      </Text>
    </>
  );
}

interface CopiedProps {
  label: string;
  hint: string;
  onPress(): void;
  children: ReactElement;
}

function Copied({ label, hint, onPress, children }: CopiedProps): ReactElement {
  const { panel, textSecondary } = useModalColors();
  return (
    <Pressable
      role="button"
      aria-label={`Copy: ${label}`}
      onPress={onPress}
      style={[styles.block, { backgroundColor: panel }]}
    >
      <Text style={[styles.label, { color: textSecondary }]}>{label}</Text>
      {children}
      <Text style={[styles.small, { color: textSecondary }]}>{hint}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  waiting: { gap: 12, paddingVertical: 16 },
  hint: { fontSize: 14, lineHeight: 20, textAlign: 'center' },
  keepsHeight: { minHeight: 20 },
  bold: { fontWeight: '700' },
  block: { alignItems: 'center', gap: 4, padding: 12, borderRadius: 10 },
  label: { fontSize: 11, lineHeight: 15, letterSpacing: 0.6, textTransform: 'uppercase' },
  small: { fontSize: 12, lineHeight: 16, textAlign: 'center' },
  address: { fontSize: 17, lineHeight: 24, textAlign: 'center' },
  key: { fontSize: 26, lineHeight: 34, fontWeight: '700', letterSpacing: 4 },
  code: { alignSelf: 'center', padding: 10, borderRadius: 6, backgroundColor: 'white' },
});
