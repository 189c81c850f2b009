import { type ReactElement, useEffect, useState } from 'react';
import { StreamView } from '../core/ui/StreamView';
import { phone } from '../platform/phone';

const LOOK_EVERY_MS = 500;

interface LivePictureProps {
  stream: MediaStream | null;
  fit?: 'cover' | 'contain';
}

/** Somebody else, as long as they show themselves. Not every browser passes on the events of a track that tell it. */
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
