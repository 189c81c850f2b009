import { type ReactElement, useEffect, useRef, useState } from 'react';
import { clockText } from '../foundation/clockTexts';
import { phone } from '../platform/phone';
import { GuestCall, type Progress } from './GuestCall';
import { LivePicture } from './LivePicture';
import { NameField } from './NameField';

/** A link's own address says nothing about whom it reaches. */
const isLink = (target: string): boolean => target.endsWith('@anonymous.invalid');

/** Somebody wants to reach one person, and nothing else. */
export function GuestPage({ target }: { target: string }): ReactElement {
  const [progress, setProgress] = useState<Progress>({ phase: 'idle' });
  const [name, setName] = useState('');
  const call = useRef<GuestCall | null>(null);
  const start = (): void => {
    call.current = new GuestCall(target, setProgress);
    void call.current.start(name.trim());
  };
  const isQuiet = progress.phase === 'idle' || progress.phase === 'over';
  return (
    <main className={progress.phase}>
      {progress.phase === 'talking' && progress.picture ? (
        <div className="picture">
          <LivePicture stream={progress.picture} fit="contain" />
        </div>
      ) : null}
      <section>
        {isLink(target) ? <h1>Somebody waits for your call</h1> : <h1>{target}</h1>}
        <p role="status">
          <Words progress={progress} />
        </p>
        {isQuiet && !isLink(target) ? <NameField value={name} change={setName} /> : null}
        {isQuiet ? (
          <button type="button" className="call" onClick={start}>
            Call
          </button>
        ) : (
          <button type="button" className="end" onClick={() => call.current?.hangUp()}>
            Hang up
          </button>
        )}
      </section>
    </main>
  );
}

function Words({ progress }: { progress: Progress }): ReactElement {
  switch (progress.phase) {
    case 'idle':
      return <>Calls go from this browser, without an app and without an account.</>;
    case 'connecting':
      return <>Connecting…</>;
    case 'ringing':
      return <>Ringing…</>;
    case 'talking':
      return <Clock since={progress.since} />;
    case 'over':
      return <>{progress.why}</>;
  }
}

function Clock({ since }: { since: number }): ReactElement {
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    const ticking = phone.timers.every(500, () => setSeconds(Math.floor((Date.now() - since) / 1000)));
    return () => phone.timers.cancel(ticking);
  }, [since]);
  return <>{clockText(Math.floor(seconds / 60), seconds % 60)}</>;
}
