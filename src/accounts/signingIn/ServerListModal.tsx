import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Dialog } from '../../core/ui/Dialog';
import { DialogButton } from '../../core/ui/DialogButton';
import { MiddleText } from '../../core/ui/MiddleText';
import { useModalColors } from '../../core/ui/paperTheme';
import { serversToChoose } from './serverChoice';

export interface ServerListModalProps {
  show: boolean;
  close(): void;
  known: string[];
  chosen: string;
  use(domain: string): void;
}

export const ServerListModal = ({ show, close, known, chosen, use }: ServerListModalProps): ReactElement => (
  <Dialog
    visible={show}
    title="Choose a Nuvra server"
    onBack={close}
    onBackdropPress={close}
    buttons={<DialogButton mode="outlined" label="Cancel" onPress={close} />}
  >
    {serversToChoose(known, chosen).map((domain) => (
      <ServerRow key={domain} domain={domain} isChosen={domain === chosen} use={() => use(domain)} />
    ))}
  </Dialog>
);

interface ServerRowProps {
  domain: string;
  isChosen: boolean;
  use(): void;
}

function ServerRow({ domain, isChosen, use }: ServerRowProps): ReactElement {
  const { accent } = useModalColors();
  return (
    <View style={styles.row}>
      <MiddleText style={[styles.domain, isChosen && { color: accent, fontWeight: 'bold' }]}>{domain}</MiddleText>
      <DialogButton
        compact
        mode={isChosen ? 'text' : 'outlined'}
        label={isChosen ? 'Current' : 'Use'}
        accessibilityLabel={`Use ${domain}`}
        onPress={use}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 12 },
  domain: { fontSize: 16 },
});
