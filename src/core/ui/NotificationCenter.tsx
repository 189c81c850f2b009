import { Component, type ReactNode } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Belongings } from '../../foundation/belongings';
import { noticeDate } from './noticeDate';
import { nightPalette } from './palettes';
import { TouchMargin } from './TouchMargin';

interface Notice {
  title?: string | undefined;
  message?: string | undefined;
  /** Seconds until it goes by itself; 4 when not given. */
  autoDismiss?: number;
  action?: { label: string; onPress: () => void };
}

export interface Person {
  displayName?: string;
  uri: string;
}

export interface NotificationCenterProps {
  inChatView: boolean;
  /** The navigation bar shows what needs no answer. */
  useNavbar: boolean;
  onSystemMessageChanged?: (text: string | null) => void;
}

/** The one short notice that the app shows at a time, over whatever screen is open. */
export class NotificationCenter extends Component<NotificationCenterProps, { notice: Notice | null }> {
  override state = { notice: null as Notice | null };
  private readonly owned = new Belongings();
  private keepUp: (() => void) | null = null;
  private handedOver: string | null | undefined;

  override componentDidUpdate(_: NotificationCenterProps, before: { notice: Notice | null }): void {
    const { notice } = this.state;
    if (notice && !sameWords(notice, before.notice)) this.dismissLater(notice);
    this.handOver(systemMessage(notice));
  }

  override componentWillUnmount(): void {
    this.owned.release();
  }

  postSystemNotification = (title: string, options: { body?: string } = {}): void =>
    this.show({ title, message: options.body, autoDismiss: 5 });

  postConferenceInvite = (originator: Person, room: string, join: (room: string) => void): void => {
    const [name, domain] = room.split('@');
    if (domain === undefined) return;
    this.show({
      title: 'Conference invite',
      message: `${nameOf(originator)} invited you to join conference room ${name} on ${noticeDate(new Date())}`,
      autoDismiss: 20,
      action: { label: 'Join', onPress: () => join(room) },
    });
  };

  postMissedCall = (originator: Person, call: (address: string) => void): void =>
    this.show({
      title: 'Missed call',
      message: `From ${nameOf(originator)} <br />On ${noticeDate(new Date())}`,
      action: { label: 'Call', onPress: () => call(originator.uri) },
    });

  postFileUploadProgress = (progress: string, confirm: () => void): void =>
    this.show({ title: 'Uploading file', message: progress, action: { label: 'OK', onPress: confirm } });

  postFileUploadFailed = (name: string): void =>
    this.show({ title: 'File sharing failed', message: `Uploading of ${name} failed`, autoDismiss: 10 });

  postFileShared = (file: { uploader: Person | string; filename: string }, showFiles: () => void): void => {
    const uploader = typeof file.uploader === 'string' ? file.uploader : nameOf(file.uploader);
    this.show({
      title: 'File shared',
      message: `${uploader} shared ${file.filename}`,
      autoDismiss: 10,
      action: { label: 'Show files', onPress: showFiles },
    });
  };

  removeNotification = (): void => this.setState({ notice: null });

  removeFileUploadNotification = (): void => {
    this.owned.after(3000, this.removeNotification);
  };

  private show(notice: Notice): void {
    this.setState({ notice });
  }

  private dismissLater({ autoDismiss }: Notice): void {
    this.keepUp?.();
    this.keepUp = this.owned.after(1000 * (autoDismiss || 4), this.removeNotification);
  }

  private handOver(text: string | null): void {
    const { onSystemMessageChanged } = this.props;
    if (!onSystemMessageChanged || text === this.handedOver) return;
    this.handedOver = text;
    onSystemMessageChanged(text);
  }

  private act(action: NonNullable<Notice['action']>): void {
    try {
      action.onPress();
    } catch {} // the notice goes whatever became of its action
    this.removeNotification();
  }

  override render(): ReactNode {
    const { notice } = this.state;
    const { inChatView, useNavbar } = this.props;
    if (!notice || (useNavbar && !notice.action)) return null;
    const { action } = notice;
    return (
      <View role="status" pointerEvents="box-none" style={[styles.bar, { bottom: inChatView ? 48 : 36 }]}>
        <Text numberOfLines={1} style={styles.line}>
          {line(notice)}
        </Text>
        {action ? (
          <Pressable role="button" aria-label={action.label} style={styles.action} onPress={() => this.act(action)}>
            <TouchMargin by={4} />
            <Text style={styles.actionLabel}>{action.label}</Text>
          </Pressable>
        ) : null}
      </View>
    );
  }
}

const nameOf = ({ displayName, uri }: Person): string => displayName || uri;

const line = ({ title, message = '' }: Notice): string => (title ? `${title} ${message}` : message);

const systemMessage = (notice: Notice | null): string | null => (!notice || notice.action ? null : line(notice).trim());

/** The same words again let the first notice's time run on. */
const sameWords = (one: Notice, other: Notice | null): boolean =>
  other !== null && one.title === other.title && one.message === other.message;

const styles = StyleSheet.create({
  bar: {
    position: 'absolute',
    left: 0,
    right: 0,
    zIndex: 1000,
    height: 36,
    flexDirection: 'row',
    alignItems: 'center',
    backgroundColor: '#333333',
  },
  line: { flex: 1, paddingHorizontal: 16, fontSize: 14, color: '#F5F5F5' },
  action: { height: 36, justifyContent: 'center', paddingHorizontal: 16 },
  actionLabel: { fontSize: 14, fontWeight: 'bold', color: nightPalette.accent },
});
