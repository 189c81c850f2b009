import { type ReactElement, useEffect, useEffectEvent, useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton, Text } from 'react-native-paper';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { Contact } from '../contacts/contact';
import { MiddleText } from '../core/ui/MiddleText';
import { PageDialog } from '../core/ui/PageDialog';
import { useBelongings } from '../core/ui/screen';
import { anonymizeEmails } from './anonymizeEmails';
import { throwTestCrash } from './crashCapture';
import { LogActions } from './LogActions';
import { LogFilter } from './LogFilter';
import { TaggedLog, withoutConsoleMark } from './logTags';
import { LogText } from './LogText';

const REFRESH_MS = 2000;
const nothing: ReadonlySet<string> = new Set();

export interface ShowLogsModalProps {
  show: boolean;
  logs: string;
  /** A log that somebody has sent shows instead, and nothing can be done with it. */
  attachedLogContent: string | null;
  /** Who has sent it, if it was somebody else. */
  subtitle: string | null;
  orientation: string;
  account: string;
  /** Whose names stand in the log. */
  contacts: readonly Contact[];
  devMode: boolean;
  close(): void;
  refresh(): Promise<void>;
  purgeLogs(tags?: readonly string[], subTags?: readonly string[]): Promise<void>;
  requestSupportFromLogs(body: string, account: string): Promise<boolean>;
}

/** What the viewer was set to stays for the next time. */
export function ShowLogsModal(props: ShowLogsModalProps): ReactElement {
  const { show, logs, attachedLogContent, orientation, close, purgeLogs } = props;
  const insets = useSafeAreaInsets();
  const [selected, setSelected] = useState(nothing);
  const [refinedBy, setRefinedBy] = useState(nothing);
  const [hasNumbers, setHasNumbers] = useState(true);
  const [fontScale, setFontScale] = useState(1);
  const [hasScrolledUp, setHasScrolledUp] = useState(false);
  const [isAnonymous, setIsAnonymous] = useState(true);
  const [isSending, setIsSending] = useState(false);
  useRefresh(props, hasScrolledUp);

  const text = show ? withoutConsoleMark(attachedLogContent ?? logs) : ''; // closed, it costs nothing
  const log = useMemo(() => new TaggedLog(text), [text]);
  const indices = useMemo(() => log.filterIndices(selected, refinedBy), [log, selected, refinedBy]);
  const isLandscape = orientation === 'landscape';
  const select = (tags: ReadonlySet<string>): void => {
    setSelected(tags);
    setRefinedBy(nothing);
  };
  const purge = (): void => {
    void purgeLogs([...selected], [...refinedBy]);
    select(nothing);
  };

  const sendToSupport = async (): Promise<void> => {
    setIsSending(true);
    await props
      .requestSupportFromLogs(isAnonymous ? anonymizeEmails(logs, props.contacts) : logs, props.account)
      .catch((error: Error) => console.log('[support-share] requestSupport failed:', error.message));
    setIsSending(false);
    close();
  };

  return (
    <PageDialog visible={show} label="Tesmo logs" insets={insets} onBack={close}>
      {isLandscape ? null : (
        <Header
          subtitle={props.subtitle}
          hasNumbers={hasNumbers}
          toggleNumbers={() => setHasNumbers(!hasNumbers)}
          close={close}
        />
      )}
      <LogText
        corner={
          isLandscape ? <IconButton icon="close" mode="contained" accessibilityLabel="Close" onPress={close} /> : null
        }
        lines={log.lines}
        indices={indices}
        hasNumbers={hasNumbers}
        fontScale={fontScale}
        setFontScale={setFontScale}
        hasScrolledUp={hasScrolledUp}
        setHasScrolledUp={setHasScrolledUp}
        empty={selected.size ? 'No lines match the selected filters.' : 'No log content yet.'}
      />
      <LogFilter
        log={log}
        size={text.length}
        selected={selected}
        refinedBy={refinedBy}
        select={select}
        refine={setRefinedBy}
      />
      {isLandscape || attachedLogContent !== null ? null : (
        <LogActions
          hasSelection={selected.size > 0}
          devMode={props.devMode}
          purge={purge}
          isAnonymous={isAnonymous}
          isSending={isSending}
          setIsAnonymous={setIsAnonymous}
          sendToSupport={sendToSupport}
          throwTestCrash={() => throwTestCrash('fatal', { force: true })}
        />
      )}
    </PageDialog>
  );
}

/** New lines follow by themselves, but not while somebody reads older ones: they would move. */
function useRefresh({ show, attachedLogContent, refresh }: ShowLogsModalProps, isReading: boolean): void {
  const owned = useBelongings();
  const isLive = show && attachedLogContent === null && !isReading;
  const look = useEffectEvent(() => void refresh());
  useEffect(() => (isLive ? owned.every(REFRESH_MS, look) : undefined), [isLive, owned]);
}

interface HeaderProps {
  subtitle: string | null;
  hasNumbers: boolean;
  toggleNumbers(): void;
  close(): void;
}

const Header = ({ subtitle, hasNumbers, toggleNumbers, close }: HeaderProps): ReactElement => (
  <View style={styles.header}>
    <Text role="heading" style={styles.title}>
      Tesmo logs
    </Text>
    <View style={styles.subtitle}>
      {subtitle ? <MiddleText style={styles.small}>{`  ·  ${subtitle}`}</MiddleText> : null}
    </View>
    <IconButton
      icon="format-list-numbered"
      accessibilityLabel="Toggle line numbers"
      selected={hasNumbers}
      {...(hasNumbers ? { mode: 'contained' as const } : {})}
      onPress={toggleNumbers}
    />
    <IconButton icon="close" accessibilityLabel="Close" onPress={close} />
  </View>
);

const styles = StyleSheet.create({
  header: { flexDirection: 'row', alignItems: 'center', paddingLeft: 16 },
  title: { fontSize: 18, lineHeight: 26, fontWeight: '600' },
  subtitle: { flex: 1, minWidth: 0 },
  small: { fontSize: 12, lineHeight: 18, color: '#888' },
});
