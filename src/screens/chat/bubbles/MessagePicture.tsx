import { type ReactElement, useCallback, useState } from 'react';
import { Image, type ImageStyle, type StyleProp } from 'react-native';
import { Icon } from '../../../core/ui/Icon';
import { usePictureUrl } from '../../contacts/pictureUrl';

interface MessagePictureProps {
  /** A file's path or address, or the picture itself as a link. */
  source: string;
  style: StyleProp<ImageStyle>;
}

export function MessagePicture({ source, style }: MessagePictureProps): ReactElement | null {
  const [isMissing, setMissing] = useState(false);
  const miss = useCallback(() => setMissing(true), []);
  const url = usePictureUrl(source.startsWith('/') ? `file://${source}` : source, miss);
  if (isMissing) return <Icon name="image-off" size={32} color="#8A97A0" />;
  return url ? <Image source={{ uri: url }} onError={miss} style={style} /> : null;
}
