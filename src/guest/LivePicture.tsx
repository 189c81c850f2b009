import { type ReactElement, useEffect, useState } from 'react';
import { StreamView } from '../core/ui/StreamView';
import { phone } from '../platform/phone';

const LOOK_EVERY_MS = 500;

interface LivePictureProps {
  stream: MediaStream | null;
  fit?: 'cover' | 'contain';
}

/**
 * Somebody else, for as long as they show themselves. The track says so, but not every browser passes on the events that
 * the page gives it.
 */
export function LivePicture({ fit = 'cover', stream }: LivePictureProps): ReactElement {
  const [isLive, setLive] = useState(false);
  useEffect(() => {
    const look = (): void => setLive(stream?.getVideoTracks()[0]?.muted === false);
    const looking = phone.timers.every(LOOK_EVERY_MS, look);
    return () => phone.timers.cancel(looking);
  }, [stream]);
  return (
    <div style={{ display: 'contents', visibility: isLive ? 'visible' : 'hidden' }}>
      <StreamView stream={stream} fit={fit} />
    </div>
  );
}
