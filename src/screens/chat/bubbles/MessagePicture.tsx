import { type ReactElement, useEffect, useEffectEvent } from 'react';
import { type ImageStyle, type StyleProp, StyleSheet, View } from 'react-native';
import { useFileUrl } from '../../../core/ui/fileUrl';
import { Icon } from '../../../core/ui/Icon';
import { Picture } from '../../../core/ui/Picture';
import type { ImageSize } from '../../../platform/images';

interface MessagePictureProps {
  /** A file's path or address, or the picture itself as a link. */
  source: string;
  style: StyleProp<ImageStyle>;
  fit?: 'cover' | 'contain';
  /** Once it is there. */
  onSize?(size: ImageSize): void;
  onMissing?(): void;
}

export function MessagePicture({ fit = 'cover', source, style, ...told }: MessagePictureProps): ReactElement | null {
  const { failed, isMissing, url } = useFileUrl(source.startsWith('/') ? `file://${source}` : source);
  const miss = useEffectEvent(() => told.onMissing?.());
  useEffect(() => {
    if (isMissing) miss();
  }, [isMissing]);
  if (isMissing)
    return (
      <View style={[style as object, styles.missing]}>
        <Icon name="image-off" size={32} color="#8A97A0" />
      </View>
    );
  return url ? (
    <Picture
      address={url}
      resizeMode={fit}
      onLoad={({ nativeEvent: { source: loaded } }) => told.onSize?.(loaded)}
      onError={failed}
      style={style}
    />
  ) : null;
}

const styles = StyleSheet.create({ missing: { alignItems: 'center', justifyContent: 'center' } });
