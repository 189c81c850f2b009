import { createContext, type ReactElement, useContext, useEffect, useState } from 'react';
import { Pressable, StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import { measurePicture, Picture } from '../../../core/ui/Picture';

/** Whether pictures load only after a tap: whoever names their address would learn when and from where one reads. */
export const PicturesWait = createContext(false);

interface HtmlPictureProps {
  address: string;
  name: string;
  /** Of the text around it. */
  color: string;
}

export function HtmlPicture({ color, ...picture }: HtmlPictureProps): ReactElement {
  const isAway = !picture.address.startsWith('data:');
  const [isWanted, setWanted] = useState(false);
  if (!useContext(PicturesWait) || !isAway || isWanted) return <Measured {...picture} />;
  const label = `Show picture from ${hostOf(picture.address)}`;
  return (
    <Pressable
      role="button"
      aria-label={label}
      onPress={() => setWanted(true)}
      style={[styles.waiting, { borderColor: color }]}
    >
      <Text style={{ color }}>{label}</Text>
    </Pressable>
  );
}

/** In its own size, or as wide as its place. */
function Measured({ address, name }: Omit<HtmlPictureProps, 'color'>): ReactElement | null {
  const [size, setSize] = useState({ width: 0, height: 0 });
  useEffect(() => {
    let isShown = true;
    measurePicture(
      address,
      (width, height) => isShown && setSize({ width, height }),
      () => console.log('[HTML] no picture at', address),
    );
    return () => void (isShown = false);
  }, [address]);
  if (!size.width || !size.height) return null;
  const { height, width } = size;
  return (
    <Picture
      address={address}
      aria-label={name}
      style={{ width, maxWidth: '100%', aspectRatio: width / height, height: 'auto' }}
    />
  );
}

const hostOf = (address: string): string => /^\w+:\/\/(?:[^/?#]*@)?([^/?#]+)/.exec(address)?.[1] ?? 'another server';

const styles = StyleSheet.create({
  waiting: { alignSelf: 'flex-start', paddingHorizontal: 12, paddingVertical: 8, borderWidth: 1, borderRadius: 8 },
});
