import { type ReactElement, type RefObject, useEffect, useRef } from 'react';
import { StyleSheet, TextInput, View } from 'react-native';
import { Icon } from '../../../core/ui/Icon';
import { useBelongings } from '../../../core/ui/screen';
import { phone } from '../../../platform/phone';
import { BarButton } from '../../bar/BarButton';
import { fieldButtons } from './fieldButtons';
import { fieldColors } from './fieldColors';

export interface URIInputProps {
  /** What the field shows: it keeps no text of its own. */
  defaultValue: string;
  onChange(text: string): void;
  /** Enter was pressed. */
  onSelect(): void;
  shareToContacts: boolean;
  inviteContacts: boolean;
  searchMessages: boolean;
  showDialpad: boolean;
  isDialpadActive: boolean;
  onDialpadPress(): void;
  onBackspace(): void;
  showQr?: boolean;
  onQrPress?(): void;
  /** Somebody is picked. */
  inviteEnabled?: boolean;
  onInvitePress?(): void;
  /** Given where the search takes the place of something else. */
  onCloseSearch?: (() => void) | undefined;
  onSearchFocus?(): void;
}

function placeholder({ inviteContacts, searchMessages, shareToContacts }: URIInputProps): string {
  if (searchMessages) return 'Search messages';
  if (inviteContacts) return 'Select contacts to invite...';
  return shareToContacts ? 'Select contacts to share...' : 'Search contact...';
}

/** One field for an address to call, a person to find and a text to look for. */
export function URIInput(props: URIInputProps): ReactElement {
  const { defaultValue, searchMessages } = props;
  const colors = fieldColors();
  const field = useRef<TextInput>(null);
  const isChoosing = useRef(false);
  useNoFocusByItself(field);

  const rest = (): void => {
    field.current?.blur();
    phone.keyboard.dismiss();
  };
  /** After an arrow key, Enter only ends the choosing. */
  const enter = (): void => {
    if (!isChoosing.current) props.onSelect();
    isChoosing.current = false;
  };

  return (
    <View style={[styles.bar, { backgroundColor: colors.ground, borderBottomColor: colors.line }]}>
      <Icon name="magnify" size={22} color={colors.hint} />
      <TextInput
        ref={field}
        role="searchbox"
        aria-label={searchMessages ? 'Search messages' : 'Enter address'}
        value={defaultValue}
        placeholder={placeholder(props)}
        placeholderTextColor={colors.hint}
        autoCapitalize="none"
        autoCorrect={false}
        returnKeyType="go"
        submitBehavior="submit"
        selectTextOnFocus
        onChangeText={props.onChange}
        onFocus={props.onSearchFocus}
        onBlur={() => (isChoosing.current = false)}
        onKeyPress={({ nativeEvent: { key } }) => {
          if (key === 'ArrowUp' || key === 'ArrowDown') isChoosing.current = true;
          if (key === 'Escape') isChoosing.current = false;
        }}
        onSubmitEditing={enter}
        style={[styles.text, { color: colors.text }]}
      />
      {fieldButtons(props).map(({ endsTyping, onPress, ...button }) => (
        <BarButton
          key={button.label}
          size={22}
          color={colors.icon}
          {...button}
          onPress={() => {
            onPress();
            if (endsTyping) rest();
          }}
        />
      ))}
    </View>
  );
}

/** Time for the phone to give the focus back to where it was. */
const SETTLED_AFTER_MS = 80;

/** Some phones focus the field when the app comes back, and cover half of the list with a keyboard. */
function useNoFocusByItself(field: RefObject<TextInput | null>): void {
  const owned = useBelongings();
  useEffect(() => {
    let wasFocused = false;
    const leaveIt = (): void => {
      if (!field.current?.isFocused()) return;
      field.current.blur();
      phone.keyboard.dismiss();
    };
    const following = phone.app.onState((state) => {
      if (state !== 'active') wasFocused = field.current?.isFocused() ?? false;
      else if (!wasFocused) owned.after(SETTLED_AFTER_MS, leaveIt);
    });
    return () => following.remove();
  }, [field, owned]);
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    height: 50,
    paddingLeft: 14,
    paddingRight: 4,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  text: {
    flex: 1,
    minWidth: 0,
    height: '100%',
    paddingHorizontal: 10,
    fontSize: 15,
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
});
