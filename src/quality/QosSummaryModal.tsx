import { type ReactElement, useState } from 'react';
import { Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { DialogButton } from '../core/ui/DialogButton';
import { fixedWidthFont } from '../core/ui/fixedWidthFont';
import { HtmlPage } from '../core/ui/HtmlPage';
import { Icon } from '../core/ui/Icon';
import { MiddleText } from '../core/ui/MiddleText';
import { PageDialog } from '../core/ui/PageDialog';
import { useModalColors } from '../core/ui/paperTheme';
import { useWindowSize } from '../core/ui/screen';
import { TextLink } from '../core/ui/TextLink';
import { TouchMargin } from '../core/ui/TouchMargin';
import type { Insets } from '../platform/app';
import { phone } from '../platform/phone';

const WIDE = 600;

export interface QosSummaryModalProps {
  show: boolean;
  callid: string;
  report: string;
  html: string;
  traceUrl: string;
  account: string;
  insets: Insets;
  requestSupportFromLogs(body: string, account: string, subject: string): Promise<unknown>;
  close(): void;
}

/** How one call went, from this phone's side and the server's. */
export function QosSummaryModal(props: QosSummaryModalProps): ReactElement {
  const { account, callid, close, html, insets, report, requestSupportFromLogs, show, traceUrl } = props;
  const [isSending, setIsSending] = useState(false);
  const { divider, textPrimary, textSecondary } = useModalColors();
  // A phone on its side has little height to read in: there, the link stands between the buttons.
  const isWide = useWindowSize().width >= WIDE;

  const openTrace = (): void => {
    phone.app.open(traceUrl).catch((error: Error) => console.log('[qos] open SIP trace failed:', error.message));
  };
  const sendToSupport = async (): Promise<void> => {
    if (isSending) return;
    setIsSending(true);
    const trace = traceUrl && `\nSIP trace: ${traceUrl}`;
    const content = `[qos] [summary] call ${callid || '?'}\n\n${report}${trace}`;
    await requestSupportFromLogs(content, account, 'Call Quality of Service report').catch((error: Error) =>
      console.log('[qos] send-to-support failed:', error.message),
    );
    setIsSending(false);
    close();
  };

  const trace = traceUrl ? (
    <View style={[styles.row, styles.trace]}>
      <Icon name="open-in-new" size={18} color={textSecondary} />
      <TextLink label="Open full SIP trace in browser" onPress={openTrace}>
        Open full SIP trace in browser
      </TextLink>
    </View>
  ) : null;
  return (
    <PageDialog visible={show} label="Quality of Service" insets={insets} onBack={close}>
      <View style={[styles.row, styles.header, { borderColor: divider }]}>
        <View style={styles.titles}>
          <Text numberOfLines={1} style={[styles.title, { color: textPrimary }]}>
            Quality of Service
          </Text>
          {callid ? <MiddleText style={[styles.callId, { color: textSecondary }]}>{callid}</MiddleText> : null}
        </View>
        <Pressable role="button" aria-label="Close" onPress={close}>
          <TouchMargin by={16} />
          <Icon name="close" size={24} color={textPrimary} />
        </Pressable>
      </View>
      {html ? (
        <HtmlPage title="Call report" html={html} />
      ) : (
        <ScrollView style={styles.report}>
          <Text selectable style={[styles.text, fixedWidthFont(), { color: textPrimary }]}>
            {report}
          </Text>
        </ScrollView>
      )}
      {isWide ? null : trace}
      <View style={[styles.row, styles.buttons, { borderColor: divider }]}>
        <DialogButton mode="outlined" label="Close" accessibilityLabel="Close QoS report" onPress={close} />
        {isWide ? trace : null}
        <DialogButton
          icon={isSending ? 'progress-upload' : 'shield-key'}
          label={isSending ? 'Sending…' : 'Send to support'}
          accessibilityLabel="Send QoS report to support"
          loading={isSending}
          disabled={isSending}
          onPress={() => void sendToSupport()}
        />
      </View>
    </PageDialog>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', paddingHorizontal: 16 },
  header: { paddingVertical: 10, gap: 12, borderBottomWidth: 1 },
  titles: { flex: 1, minWidth: 0 },
  title: { fontSize: 20, lineHeight: 26 },
  callId: { fontSize: 12, lineHeight: 16 },
  report: { flex: 1, padding: 12 },
  text: { fontSize: 12, lineHeight: 17 },
  trace: { gap: 8, paddingVertical: 5 },
  buttons: { justifyContent: 'space-between', paddingVertical: 10 },
});
