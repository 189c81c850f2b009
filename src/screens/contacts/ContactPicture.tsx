import { type ReactElement, useState } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { ActivityIndicator, Text } from 'react-native-paper';
import { encodeAvatarBase64 } from '../../addressbook/avatars/avatarCodec';
import { avatarInfoFor, avatarPhotoFor, useAvatarVersion } from '../../addressbook/avatarStore';
import type { Contact } from '../../contacts/contact';
import type { AvatarChange } from '../../contacts/contactForm';
import { DialogButton } from '../../core/ui/DialogButton';
import { useModalColors } from '../../core/ui/paperTheme';
import { Picture } from '../../core/ui/Picture';
import { phone } from '../../platform/phone';
import { Gravatar } from './Gravatar';
import { UserIcon } from './UserIcon';

const SIZE = 50;
/** Encoding holds up the drawing: first the user has to see that something happens. */
const DRAWN_AFTER_MS = 30;
const NO_LIBRARY = 'Cannot open the photo library';

/** A picture that is chosen or taken away in the editor. Nothing of it happens before the contact is saved. */
export interface PictureEdit {
  readonly change: AvatarChange | null;
  readonly isBusy: boolean;
  readonly error: string | null;
  pick(): void;
  remove(): void;
}

export function usePictureEdit(): PictureEdit {
  const [change, setChange] = useState<AvatarChange | null>(null);
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);

  async function pick(): Promise<void> {
    if (isBusy) return;
    setError(null);
    const picked = await pickPhoto();
    if ('refusal' in picked) return setError(picked.refusal);
    if (!picked.base64) return;
    setBusy(true);
    await new Promise<void>((drawn) => void phone.timers.after(DRAWN_AFTER_MS, drawn));
    try {
      setChange({ action: 'set', jpegBase64: encodeAvatarBase64(picked.base64) });
    } catch (failure) {
      const { message } = failure as Error;
      console.log('[avatar] cannot encode the picked picture:', message);
      setError(`Cannot use this picture${message ? `: ${message}` : ''}`);
    }
    setBusy(false);
  }
  function remove(): void {
    setError(null);
    setChange({ action: 'clear' });
  }
  return { change, isBusy, error, pick: () => void pick(), remove };
}

async function pickPhoto(): Promise<{ base64: string | null } | { refusal: string }> {
  try {
    const options = { mediaType: 'photo', includeBase64: true, maxWidth: 512, maxHeight: 512, quality: 0.9 } as const;
    const { assets, didCancel, errorCode, errorMessage } = await phone.pickers.library({
      ...options,
      selectionLimit: 1,
    });
    if (errorCode) return { refusal: errorMessage || NO_LIBRARY };
    const [photo] = assets ?? [];
    if (photo) void phone.files.remove(photo.uri).catch(() => undefined); // a copy made for us
    return { base64: (!didCancel && photo?.base64) || null };
  } catch {
    return { refusal: NO_LIBRARY };
  }
}

/** In the corner of a contact's dialog. Without an edit it only shows who it is. */
export function CornerPicture({ contact, edit }: { contact: Contact; edit?: PictureEdit }): ReactElement {
  useAvatarVersion();
  return (
    <Pressable
      role="button"
      aria-label="Change contact picture"
      disabled={!edit || edit.isBusy}
      onPress={edit?.pick}
      style={({ pressed }) => [styles.corner, pressed && styles.pressed]}
    >
      <Shown contact={contact} edit={edit} />
    </Pressable>
  );
}

function Shown({ contact, edit }: { contact: Contact; edit: PictureEdit | undefined }): ReactElement {
  if (edit?.isBusy)
    return (
      <View style={[styles.corner, styles.busy]}>
        <ActivityIndicator />
      </View>
    );
  if (edit?.change?.action === 'set')
    return <Picture address={`data:image/jpeg;base64,${edit.change.jpegBase64}`} alt="" style={styles.corner} />;
  if (edit?.change?.action === 'clear')
    return <UserIcon identity={{ ...contact, photo: null }} size={SIZE} noStoredAvatar />;
  const icon = <UserIcon identity={contact} size={SIZE} />;
  if (contact.photo || contact.email || avatarPhotoFor(contact)) return icon;
  return (
    <View>
      {icon}
      <Gravatar options={{ email: contact.email, parameters: { size: SIZE, d: 'mm' } }} style={styles.above} />
    </View>
  );
}

/** Under the title of the editor. */
export function PictureButtons({ contact, edit }: { contact: Contact; edit: PictureEdit }): ReactElement {
  useAvatarVersion();
  const { danger, textSecondary } = useModalColors();
  const hasPicture = edit.change ? edit.change.action === 'set' : avatarPhotoFor(contact) !== null;
  const caption = avatarCaption(contact, edit);
  return (
    <View>
      <View style={styles.buttons}>
        <DialogButton
          compact
          mode="text"
          icon="image"
          label={hasPicture ? 'Change picture' : 'Add picture'}
          disabled={edit.isBusy}
          onPress={edit.pick}
        />
        {hasPicture ? (
          <DialogButton compact mode="text" icon="close" label="Remove" disabled={edit.isBusy} onPress={edit.remove} />
        ) : null}
      </View>
      {caption ? (
        <Text role="status" style={[styles.caption, { color: edit.error ? danger : textSecondary }]}>
          {caption}
        </Text>
      ) : null}
    </View>
  );
}

function avatarCaption(contact: Contact, { change, error }: PictureEdit): string | null {
  if (error) return error;
  if (change) return change.action === 'set' ? 'New picture, saved with the contact' : 'Picture removed when you save';
  const info = avatarInfoFor(contact);
  if (!info || info.source !== 'server') return info?.label ?? null;
  const time = info.modified ? `, ${new Date(info.modified).toLocaleString()}` : '';
  return `Picture from ${info.label}${time}`;
}

const styles = StyleSheet.create({
  corner: { width: SIZE, height: SIZE, borderRadius: SIZE / 2 },
  pressed: { opacity: 0.7 },
  busy: { justifyContent: 'center' },
  above: { position: 'absolute', top: 0, left: 0, width: SIZE, height: SIZE, borderRadius: SIZE / 2 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center' },
  caption: { fontSize: 12, lineHeight: 16, textAlign: 'center' },
});
