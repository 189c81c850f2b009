import { type ReactElement, useRef, useState } from 'react';
import { StreamView } from '../core/ui/StreamView';
import { userPart } from '../foundation/addressParts';
import { phone } from '../platform/phone';
import { tileName } from '../screens/conference/personNames';
import { GuestStay, type Stay } from './GuestStay';
import { LivePicture } from './LivePicture';
import { NameField } from './NameField';

/** Somebody wants to sit in one room, and nothing else. */
export function GuestRoomPage({ room }: { room: string }): ReactElement {
  const [stay, setStay] = useState<Stay>({ phase: 'outside' });
  const [name, setName] = useState('');
  const guest = useRef<GuestStay | null>(null);
  const enter = (): void => {
    const address = room.includes('@') ? room : `${room}@${phone.deployment.conferenceDomain}`;
    guest.current = new GuestStay(address.toLowerCase(), setStay);
    void guest.current.enter(name.trim());
  };
  const leave = (): void => guest.current?.leave();
  if (stay.phase === 'inside')
    return (
      <Inside {...stay} title={userPart(room)} turn={(kind, isOn) => guest.current?.turn(kind, isOn)} leave={leave} />
    );
  return (
    <main>
      <section>
        <h1>{userPart(room)}</h1>
        <p role="status">{words(stay)}</p>
        {stay.phase === 'entering' ? (
          <button type="button" className="end" onClick={leave}>
            Cancel
          </button>
        ) : (
          <>
            <NameField value={name} change={setName} />
            <button type="button" className="call" onClick={enter}>
              Join
            </button>
          </>
        )}
      </section>
    </main>
  );
}

interface InsideProps extends Omit<Stay & { phase: 'inside' }, 'phase'> {
  title: string;
  turn(kind: 'audio' | 'video', isOn: boolean): void;
  leave(): void;
}

const Inside = ({ isHeard, isSeen, leave, others, own, title, turn }: InsideProps): ReactElement => (
  <main className="room" aria-label={title}>
    <div className="people">
      <figure>
        <StreamView mirror stream={own} />
        <figcaption>You</figcaption>
      </figure>
      {others.map(({ id, identity, streams }) => (
        <figure key={id}>
          <LivePicture stream={streams[0] ?? null} />
          <figcaption>{tileName(identity)}</figcaption>
        </figure>
      ))}
    </div>
    <nav aria-label="Conference">
      <button type="button" className="switch" onClick={() => turn('audio', !isHeard)}>
        {isHeard ? 'Mute' : 'Unmute'}
      </button>
      {isSeen === null ? null : (
        <button type="button" className="switch" onClick={() => turn('video', !isSeen)}>
          {isSeen ? 'Stop video' : 'Start video'}
        </button>
      )}
      <button type="button" className="end" onClick={leave}>
        Leave
      </button>
    </nav>
  </main>
);

function words(stay: Stay): string {
  if (stay.phase === 'entering') return 'Connecting…';
  return stay.phase === 'over' ? stay.why : 'Join from this browser, without an app and without an account.';
}
