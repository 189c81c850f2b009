import { type ReactElement, useLayoutEffect, useRef } from 'react';

interface StreamViewProps {
  stream: MediaStream | null;
  /** "cover" fills the view and cuts off what is over; "contain" shows the whole picture. */
  fit?: 'cover' | 'contain';
  /** As people know themselves. */
  mirror?: boolean;
  onSize?(size: { width: number; height: number }): void;
}

/** The picture of a stream, as large as its parent. It is silent: the phone plays what it hears by itself. */
export function StreamView({ stream, fit = 'cover', mirror = false, onSize }: StreamViewProps): ReactElement {
  const video = useRef<HTMLVideoElement>(null);
  useLayoutEffect(() => {
    const view = video.current!;
    view.srcObject = stream;
    return () => {
      view.srcObject = null;
    };
  }, [stream]);
  return (
    <video
      ref={video}
      autoPlay
      playsInline
      muted
      onResize={({ currentTarget: { videoWidth: width, videoHeight: height } }) => onSize?.({ width, height })}
      style={{
        display: 'block',
        width: '100%',
        height: '100%',
        objectFit: fit,
        transform: mirror ? 'scaleX(-1)' : undefined,
      }}
    />
  );
}
