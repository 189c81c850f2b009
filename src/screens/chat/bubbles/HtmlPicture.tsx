import { type ReactElement, useEffect, useState } from 'react';
import { Image } from 'react-native';

/** In its own size, or as wide as its place. */
export function HtmlPicture({ address, name }: { address: string; name: string }): ReactElement | null {
  const [size, setSize] = useState({ width: 0, height: 0 });
  useEffect(() => {
    let isWanted = true;
    Image.getSize(
      address,
      (width, height) => isWanted && setSize({ width, height }),
      () => console.log('[HTML] no picture at', address),
    );
    return () => void (isWanted = false);
  }, [address]);
  if (!size.width || !size.height) return null;
  const { height, width } = size;
  return (
    <Image
      source={{ uri: address }}
      aria-label={name}
      style={{ width, maxWidth: '100%', aspectRatio: width / height, height: 'auto' }}
    />
  );
}
