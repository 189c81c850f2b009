import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Icon } from '../../../core/ui/Icon';
import type { IconName } from '../../../core/ui/icons';
import * as rules from '../homeRules';
import { Pulsing } from '../Pulsing';
import type { ReadyBox } from '../ReadyBox';
import type { HomeView } from '../readyBoxState';
import { fieldColors } from './fieldColors';

/** A disabled button keeps its colour, dimmed. */
const colors = {
  green: ['#25D366', 'rgba(57, 89, 54, 0.5)'],
  blue: ['#42A5F5', 'rgba(46, 76, 111, 0.5)'],
  purple: ['#E040FB'],
  red: ['red'],
} as const;

interface SessionButton {
  icon: IconName;
  label: string;
  color: keyof typeof colors;
  isPulsing?: boolean;
  isShown(view: HomeView): boolean;
  isDisabled?(view: HomeView): boolean;
  press(home: ReadyBox): void;
}

/** Left to right. */
export const sessionButtons: SessionButton[] = [
  {
    icon: 'chat',
    label: 'Chat',
    color: 'green',
    isShown: rules.showChatButton,
    isDisabled: rules.chatButtonDisabled,
    press: (home) => home.handleChat(),
  },
  {
    icon: 'phone',
    label: 'Audio call',
    color: 'green',
    isShown: rules.showCallButtons,
    isDisabled: rules.callButtonDisabled,
    press: (home) => home.handleAudioCall(),
  },
  {
    icon: 'video',
    label: 'Video call',
    color: 'green',
    isShown: rules.showCallButtons,
    isDisabled: rules.videoButtonDisabled,
    press: (home) => home.handleVideoCall(),
  },
  {
    icon: 'microphone',
    label: 'Record voice message',
    color: 'blue',
    isShown: (view) => rules.showAudioRecordButton(view) && !view.recorderState.recording,
    press: (home) => home.recordAudio(),
  },
  {
    icon: 'pause',
    label: 'Stop recording',
    color: 'blue',
    isShown: (view) => rules.showAudioRecordButton(view) && view.recorderState.recording,
    press: (home) => home.recordAudio(),
  },
  {
    icon: 'map-marker',
    label: 'Share location',
    color: 'purple',
    isShown: (view) => rules.showLocationShareButton(view) && !rules.isSharingWith(view),
    press: ({ props }) => props.startLocationShare?.(),
  },
  {
    icon: 'map-marker-radius',
    label: 'Location sharing active — tap to stop',
    color: 'red',
    isPulsing: true,
    isShown: (view) => rules.showLocationShareButton(view) && rules.isSharingWith(view),
    press: ({ props }) => props.startLocationShare?.(),
  },
  {
    icon: 'cancel',
    label: 'Discard recording',
    color: 'red',
    isShown: rules.showAudioDeleteButton,
    press: (home) => home.deleteAudio(),
  },
  {
    icon: 'pause',
    label: 'Stop playback',
    color: 'red',
    isShown: rules.showAudioStopButton,
    press: (home) => home.onTopStopAudioPlayer(),
  },
  {
    icon: 'cancel',
    label: 'Cancel sharing',
    color: 'red',
    isShown: ({ shareToContacts }) => shareToContacts,
    press: ({ props }) => props.cancelShareContent(),
  },
  {
    icon: 'account-group',
    label: 'Conference',
    color: 'blue',
    isShown: rules.showConferenceButton,
    isDisabled: rules.conferenceButtonDisabled,
    press: ({ props }) => props.showConferenceModalFunc(),
  },
  {
    icon: 'share',
    label: 'Send recording',
    color: 'blue',
    isShown: rules.showAudioSendButton,
    press: (home) => home.sendAudioFile(),
  },
  {
    icon: 'share',
    label: 'Share with selected contacts',
    color: 'blue',
    isShown: ({ shareToContacts }) => shareToContacts,
    isDisabled: ({ selectedContacts }) => selectedContacts.length === 0,
    press: ({ props }) => void props.shareContent(),
  },
];

/** What can be done with the typed address, or with the contact whose chat is open. */
export function SessionButtonsBar({ home, view }: { home: ReadyBox; view: HomeView }): ReactElement | null {
  const shown = sessionButtons.filter(({ isShown }) => isShown(view));
  if (shown.length === 0) return null;
  return (
    <View
      role="toolbar"
      aria-label="Actions"
      style={[styles.bar, { backgroundColor: fieldColors().ground }, view.isTablet && styles.tabletBar]}
    >
      {shown.map(({ color, icon, isDisabled, isPulsing, label, press }) => {
        const button = (
          <RoundButton
            key={label}
            icon={icon}
            label={label}
            color={color}
            isDisabled={isDisabled?.(view) ?? false}
            onPress={() => press(home)}
          />
        );
        return isPulsing ? <Pulsing key={label}>{button}</Pulsing> : button;
      })}
    </View>
  );
}

interface RoundButtonProps extends Pick<SessionButton, 'icon' | 'label' | 'color'> {
  isDisabled?: boolean;
  onPress(): void;
}

export function RoundButton({ color, icon, isDisabled = false, label, onPress }: RoundButtonProps): ReactElement {
  const [enabled, disabled] = colors[color];
  return (
    <Pressable
      role="button"
      aria-label={label}
      disabled={isDisabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        { backgroundColor: isDisabled ? disabled : enabled },
        pressed && styles.pressed,
      ]}
    >
      <Icon name={icon} size={28} color="white" />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', justifyContent: 'space-evenly', alignItems: 'center', paddingVertical: 8 },
  tabletBar: { paddingHorizontal: '20%' },
  button: { width: 48, height: 48, borderRadius: 24, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: 0.7 },
});
