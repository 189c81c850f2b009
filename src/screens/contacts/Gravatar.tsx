import type { ReactElement } from 'react';
import { type ImageStyle, type StyleProp, StyleSheet } from 'react-native';
import { phone } from '../../platform/phone';
import { Picture } from '../../core/ui/Picture';

export interface GravatarOptions {
  email?: string;
  /** What is left open isn't asked for. */
  parameters?: Record<string, string | number | null | undefined>;
}

export const imageUrl = ({ email = '', parameters = {} }: GravatarOptions): string => {
  const digest = phone.crypto.md5(email.toLowerCase().trim());
  const query = Object.entries(parameters)
    .filter(([, value]) => value !== null && value !== undefined)
    .map(([name, value]) => `${encodeURIComponent(name)}=${encodeURIComponent(value!)}`)
    .join('&');
  return `https://www.gravatar.com/avatar/${digest}${query && `?${query}`}`;
};

export interface GravatarProps {
  options: GravatarOptions;
  style?: StyleProp<ImageStyle>;
}

/** The picture that somebody has published under an e-mail address. Nothing where there is none to be had. */
export const Gravatar = ({ options, style }: GravatarProps): ReactElement => (
  <Picture address={imageUrl(options)} style={[styles.picture, style]} />
);

const styles = StyleSheet.create({ picture: { width: 50, height: 50 } });
