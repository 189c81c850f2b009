import type { ReactElement } from 'react';
import { CallButton } from './CallButton';
import type { CallScreenProps } from './CallScreenProps';

interface MuteButtonProps extends Pick<CallScreenProps, 'call' | 'muted' | 'toggleMute'> {
  size?: number;
}

export const MuteButton = ({ call, muted, size, toggleMute }: MuteButtonProps): ReactElement => (
  <CallButton
    icon={muted ? 'microphone-off' : 'microphone'}
    label={muted ? 'Unmute' : 'Mute'}
    isOn={muted}
    {...(size && { size })}
    onPress={() => call && toggleMute(call.id, !muted)}
  />
);
