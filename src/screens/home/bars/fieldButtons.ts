import type { IconName } from '../../../core/ui/icons';
import type { URIInputProps } from './URIInput';

interface FieldButton {
  icon: IconName;
  label: string;
  color?: string;
  background?: string;
  /** The keyboard goes as well. */
  endsTyping?: boolean;
  onPress(): void;
}

const GREEN = '#27ae60';

/** At the right end of the field, left to right. */
export function fieldButtons(props: URIInputProps): FieldButton[] {
  const { isDialpadActive, onCloseSearch, onInvitePress, onQrPress } = props;
  const hasText = props.defaultValue !== '';
  const isPadOpen = isDialpadActive && !onCloseSearch;
  const isEmptyField = !hasText && !isDialpadActive && !onCloseSearch;
  const clear = (): void => props.onChange('');
  const clearAndClose = (): void => {
    clear();
    props.onDialpadPress();
  };
  const buttons: FieldButton[] = [];
  if (hasText && isPadOpen)
    buttons.push({ icon: 'backspace-outline', label: 'Delete last character', onPress: props.onBackspace });
  if (hasText && !isPadOpen) buttons.push({ icon: 'close', label: 'Clear search', endsTyping: true, onPress: clear });
  if (props.inviteContacts && props.inviteEnabled && onInvitePress)
    buttons.push({
      icon: 'account-plus',
      label: 'Invite selected contacts',
      color: 'white',
      background: GREEN,
      onPress: onInvitePress,
    });
  if (isPadOpen) buttons.push({ icon: 'close', label: 'Clear search and close dialpad', onPress: clearAndClose });
  if (props.showDialpad && isEmptyField)
    buttons.push({ icon: 'dialpad', label: 'Show dialpad', color: GREEN, onPress: props.onDialpadPress });
  if (props.showQr && onQrPress && isEmptyField)
    buttons.push({ icon: 'qrcode-scan', label: 'Scan QR code', onPress: onQrPress });
  if (onCloseSearch) buttons.push({ icon: 'arrow-up', label: 'Close search', onPress: onCloseSearch });
  return buttons;
}
