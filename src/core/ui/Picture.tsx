/* oxlint-disable react/forbid-elements, no-restricted-properties -- the one place that draws pictures */
import type { ReactElement } from 'react';
import { Image, type ImageProps } from 'react-native';

interface PictureProps extends Omit<ImageProps, 'source' | 'src' | 'defaultSource'> {
  address: string;
}

/** The library writes the address between quotes into a style: what would end them travels as its percent code. */
const quotable = (address: string): string =>
  address.replace(/["\\\n\r\f]/g, (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase().padStart(2, '0')}`);

/** Every picture, also one whose address a stranger has chosen. */
export const Picture = ({ address, ...props }: PictureProps): ReactElement => (
  <Image {...props} source={{ uri: quotable(address) }} />
);

export const measurePicture = (
  address: string,
  measured: (width: number, height: number) => void,
  failed: () => void,
): void => Image.getSize(quotable(address), measured, failed);
