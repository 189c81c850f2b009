import type { ReactElement } from 'react';
import { CallButton } from './CallButton';
import type { CallScreenProps } from './CallScreenProps';

interface MuteButtonProps extends Pick<CallScreenProps, 'call' | 'muted' | 'toggleMute'> {
  size?: number;
}

/** The microphone itself knows best: the phone's own call screen mutes it too. */
export function MuteButton({ call, muted, size, toggleMute }: MuteButtonProps): ReactElement {
  const track = call?.getLocalStreams()[0]?.getAudioTracks()[0];
  const isMuted = track ? !track.enabled : muted;
  return (
    <CallButton
      icon={isMuted ? 'microphone-off' : 'microphone'}
      label={isMuted ? 'Unmute' : 'Mute'}
      isOn={isMuted}
      {...(size && { size })}
      onPress={() => call && toggleMute(call.id, !isMuted)}
    />
  );
}
