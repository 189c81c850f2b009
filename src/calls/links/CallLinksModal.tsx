import { type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { ActivityIndicator, Text } from 'react-native-paper';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';
import { DialogWindow } from '../../core/ui/DialogWindow';
import { Field } from '../../core/ui/Field';
import { modalContentStyles } from '../../core/ui/modalStyles';
import { useModalColors } from '../../core/ui/paperTheme';
import { showThemedAlert } from '../../core/ui/themedAlert';
import { copyToClipboard } from '../../foundation/texts';
import { phone } from '../../platform/phone';
import { CallLinkRow, LONGEST_NAME, Validities } from './CallLinkRow';
import { type CallLink, linkAddress, USUAL_VALIDITY_MS, when } from './callLinkRules';
import { type AskForLinks, type Status, useCallLinks } from './useCallLinks';

export interface CallLinksModalProps {
  show: boolean;
  close(): void;
  accountId: string;
  publicUrl: string;
  callLinks: AskForLinks;
  notify(title: string, options: { body: string }): void;
}

/** Links by which somebody can call for a limited time, without learning whom. */
export const CallLinksModal = ({ show, ...links }: CallLinksModalProps): ReactElement => (
  <DialogWindow visible={show} onBack={links.close} onBackdropPress={links.close}>
    <Links {...links} />
  </DialogWindow>
);

function Links({ close, accountId, publicUrl, callLinks, notify }: Omit<CallLinksModalProps, 'show'>): ReactElement {
  const { links, isLoading, isBusy, status, say, run } = useCallLinks(accountId, callLinks);
  const [isCreating, setIsCreating] = useState(false);
  const [name, setName] = useState('');
  const [validity, setValidity] = useState(USUAL_VALIDITY_MS);
  /** The one whose name is being written, or whose validity is being chosen. */
  const [editing, setEditing] = useState<{ id: string; what: 'name' | 'validity' } | null>(null);

  const copy = (link: CallLink, text = `Link for “${link.name}” copied`): void => {
    copyToClipboard(linkAddress(publicUrl, link));
    say(text);
  };
  const share = (link: CallLink): void => {
    const message = `You can call me using a Web browser at ${linkAddress(publicUrl, link)} until ${when(link.expires)}.`;
    phone.sharing.share({ subject: 'Call me', message }).catch(() => undefined);
  };
  const create = (): void => {
    const who = name.trim();
    if (!who || isBusy) return;
    phone.keyboard.dismiss();
    void run('create', { name: who, expires: Date.now() + validity }, (link) => {
      setName('');
      setIsCreating(false);
      if (!link) return;
      copy(link, `Link for “${link.name}” created and copied`);
      notify('Call link', { body: `Link for ${link.name} copied to the clipboard` });
    });
  };
  const rename = (link: CallLink, typed: string): void => {
    setEditing(null);
    const next = typed.trim();
    if (next && next !== link.name) void run('update', { id: link.id, name: next }, () => say(`Renamed to “${next}”`));
  };
  const extend = (link: CallLink, ms: number): void => {
    setEditing(null);
    void run('update', { id: link.id, expires: Date.now() + ms }, (changed) => {
      const { name: who, expires } = changed ?? link;
      say(`“${who}” is valid until ${when(expires)}`);
    });
  };
  const remove = (link: CallLink): void =>
    showThemedAlert('Remove link', `Remove the link for “${link.name}”? It can no longer be used to call you.`, [
      { text: 'Cancel', style: 'cancel' },
      {
        text: 'Remove',
        style: 'destructive',
        onPress: () => void run('remove', { id: link.id }, () => say(`Link for “${link.name}” removed`)),
      },
    ]);

  const buttons = isCreating ? (
    <>
      <DialogButton
        mode="outlined"
        label="Cancel"
        onPress={() => {
          phone.keyboard.dismiss();
          setName('');
          setIsCreating(false);
        }}
      />
      <DialogButton
        icon="link-plus"
        label="Create"
        loading={isBusy}
        disabled={isBusy || !name.trim()}
        onPress={create}
      />
    </>
  ) : (
    <DialogButton mode="outlined" label="Close" onPress={close} />
  );
  return (
    <DialogCard title="Temporary links" buttons={buttons}>
      <Text style={[modalContentStyles.body, styles.small]}>
        Links that call {accountId} for a limited time, without showing your address to the caller.
      </Text>
      {isCreating ? (
        <>
          <Field
            dense
            autoFocus
            label="Who is the link for"
            maxLength={LONGEST_NAME}
            value={name}
            onChangeText={setName}
            returnKeyType="done"
            onSubmitEditing={create}
          />
          <Validities value={validity} onChoose={setValidity} />
        </>
      ) : (
        <DialogButton
          icon="plus"
          label="New link"
          disabled={isBusy || isLoading}
          onPress={() => {
            setEditing(null);
            say('');
            setIsCreating(true);
          }}
        />
      )}
      <StatusLine status={status} />
      {isCreating ? null : isLoading ? (
        <ActivityIndicator />
      ) : (
        <View>
          {links.map((link, place) => (
            <CallLinkRow
              key={link.id}
              link={link}
              address={linkAddress(publicUrl, link)}
              isFirst={place === 0}
              isBusy={isBusy}
              editing={editing?.id === link.id ? editing.what : null}
              edit={(what) => setEditing(what && { id: link.id, what })}
              copy={() => copy(link)}
              share={() => share(link)}
              rename={(typed) => rename(link, typed)}
              extend={(ms) => extend(link, ms)}
              remove={() => remove(link)}
            />
          ))}
        </View>
      )}
    </DialogCard>
  );
}

function StatusLine({ status }: { status: Status | null }): ReactElement | null {
  const { danger, textSecondary } = useModalColors();
  if (!status?.text) return null;
  return (
    <Text
      role="status"
      style={[modalContentStyles.body, styles.small, { color: status.isError ? danger : textSecondary }]}
    >
      {status.text}
    </Text>
  );
}

const styles = StyleSheet.create({
  small: { fontSize: 13, lineHeight: 18 },
});
