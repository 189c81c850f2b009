import type { ReactElement } from 'react';
import { type CallCard, showsLock } from '../PhoneView';
import { useControls, usePhoneView } from './usePhoneView';

const states: Record<CallCard['state'], string> = {
  ringing: 'Incoming call',
  dialling: 'Calling…',
  active: 'In a call',
};

const stateOf = ({ state, hasVideo }: CallCard): string =>
  state === 'ringing' && hasVideo ? 'Incoming video call' : states[state];

const Receiver = ({ isDown }: { isDown: boolean }): ReactElement => (
  <svg width="26" height="26" viewBox="0 0 24 24" aria-hidden="true" style={{ rotate: isDown ? '135deg' : undefined }}>
    <path
      fill="currentColor"
      d="M6.6 10.8a15 15 0 006.6 6.6l2.2-2.2a1 1 0 011-.25 11.4 11.4 0 003.6.57 1 1 0 011 1V20a1 1 0 01-1 1A17 17 0 013 4a1 1 0 011-1h3.5a1 1 0 011 1c0 1.25.2 2.45.57 3.57a1 1 0 01-.25 1z"
    />
  </svg>
);

function Card({ card }: { card: CallCard }): ReactElement {
  const { answerCall, endCall, muteCall } = useControls();
  const { appState, os } = usePhoneView();
  const { uuid, name, handle, state, muted } = card;
  const isRinging = state === 'ringing';
  // The app is still on its way.
  const title = state === 'active' && appState === null ? 'Connecting…' : stateOf(card);
  return (
    <div className="callCard" role={isRinging ? 'alertdialog' : 'group'} aria-label={title} data-state={state}>
      <p>{title}</p>
      <strong>{name}</strong>
      {handle !== name && <span>{handle}</span>}
      <div>
        <button type="button" className="decline" onClick={() => endCall(uuid)}>
          <Receiver isDown />
          {isRinging ? 'Decline' : 'Hang up'}
        </button>
        {isRinging && card.hasVideo && os === 'android' && (
          <button type="button" className="audioOnly" onClick={() => answerCall(uuid, 'audio')}>
            Audio only
          </button>
        )}
        {isRinging ? (
          <button type="button" className="accept" onClick={() => answerCall(uuid)}>
            <Receiver isDown={false} />
            Answer
          </button>
        ) : (
          <button type="button" onClick={() => muteCall(uuid, !muted)}>
            {muted ? 'Unmute' : 'Mute'}
          </button>
        )}
      </div>
    </div>
  );
}

/** Above every app. What is going on already shows only where the app doesn't show it itself. */
export function CallCards(): ReactElement | null {
  const view = usePhoneView();
  const { appState, calls, place } = view;
  const isAppInFront = appState !== null && place === 'front' && !showsLock(view);
  const isRinging = ({ state }: CallCard): boolean => state === 'ringing';
  const shown = [...calls.filter(isRinging), ...(isAppInFront ? [] : calls.filter((card) => !isRinging(card)))];
  if (!shown.length) return null;
  return (
    <div className="callCards">
      {shown.map((card) => (
        <Card key={card.uuid} card={card} />
      ))}
    </div>
  );
}

/** Green for the camera, orange for the microphone, whatever the app says. */
export function Lights(): ReactElement {
  const { camera, microphone } = usePhoneView().inUse;
  return (
    <div className="lights">
      {camera && <span role="img" aria-label="Camera in use" className="cameraLight" />}
      {microphone && <span role="img" aria-label="Microphone in use" className="microphoneLight" />}
    </div>
  );
}
