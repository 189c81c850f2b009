import { type ReactElement, useEffect, useEffectEvent, useState } from 'react';
import type { Contact } from '../../contacts/contact';
import { DialogWindow } from '../../core/ui/DialogWindow';
import { useKeyboardVisible } from '../../core/ui/screen';
import { ContactFace, type ContactFaceProps } from './ContactFace';
import { firstRows } from './contactFormRules';
import { OwnAccountFace, type OwnAccountFaceProps } from './OwnAccountFace';
import { PublicKeyFace } from './PublicKeyFace';

type Shared = 'isTyping' | 'isAdvancedOpen' | 'openAdvanced' | 'selectedContact';

export interface EditContactModalProps extends Omit<ContactFaceProps, Shared>, Omit<OwnAccountFaceProps, Shared> {
  show: boolean;
  /** Whom the form is about; nobody for the user's own account. */
  selectedContact: Contact | null;
  myself: boolean;
  /** Shown instead of a form. */
  publicKey: string | null;
  deletePublicKey(address: string): unknown;
}

/** A contact, the user's own account, or a public key. */
export function EditContactModal({ show, ...props }: EditContactModalProps): ReactElement {
  const [isAdvancedOpen, openAdvanced] = useState(false);
  const isTyping = useKeyboardVisible();
  const logOpening = useEffectEvent(() => {
    const { myself, selectedContact, uri } = props;
    console.log(`[edit-contact] open myself=${myself} propUri=${uri} selectedContact.uri=${selectedContact?.uri}`);
  });
  useEffect(() => {
    if (show) logOpening();
  }, [show]);
  return (
    <DialogWindow visible={show} onBack={props.close} onBackdropPress={props.close} backdropLabel="Close edit contact">
      <Face key={props.uri} {...props} {...{ isAdvancedOpen, isTyping, openAdvanced }} />
    </DialogWindow>
  );
}

type FaceProps = Omit<EditContactModalProps, 'show'> & Pick<ContactFaceProps, Exclude<Shared, 'selectedContact'>>;

function Face(props: FaceProps): ReactElement | null {
  const { close, defaultDomain, deletePublicKey, myself, publicKey, selectedContact, uri } = props;
  if (publicKey)
    return (
      <PublicKeyFace
        close={close}
        publicKey={publicKey}
        contact={selectedContact}
        uri={firstRows([uri], defaultDomain)[0]!}
        deletePublicKey={myself ? undefined : deletePublicKey}
      />
    );
  if (myself) return <OwnAccountFace {...props} />;
  return selectedContact ? <ContactFace {...props} selectedContact={selectedContact} /> : null;
}
