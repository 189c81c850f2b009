import type { ReactElement } from 'react';
import { ConfirmedButton } from '../core/ui/ConfirmedButton';
import { Dialog } from '../core/ui/Dialog';
import { DialogButton } from '../core/ui/DialogButton';
import { Explanation } from './dialogParts';

export interface GenerateKeysModalProps {
  show: boolean;
  close(): void;
  generateKeysFunc(): unknown;
}

/** Before a new key pair takes the present one's place on all of the user's devices. */
export const GenerateKeysModal = ({ show, close, generateKeysFunc }: GenerateKeysModalProps): ReactElement => (
  <Dialog
    visible={show}
    title="Generate private key"
    onBack={close}
    onBackdropPress={close}
    buttons={
      <>
        <DialogButton mode="outlined" label="Cancel" onPress={close} />
        <ConfirmedButton
          icon="key-plus"
          labels={['Generate new key', 'Replace my key', 'Yes, replace it']}
          onConfirm={() => {
            void generateKeysFunc();
            close();
          }}
        />
      </>
    }
  >
    <Explanation>
      A new private key takes the place of the present one. Your other devices will ask for it. A phone on which you
      sign in later can not read your messages up to now.
    </Explanation>
  </Dialog>
);
