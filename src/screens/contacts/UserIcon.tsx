import { type ReactElement, useEffect, useState } from 'react';
import { type ImageStyle, type StyleProp, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { type AvatarIdentity, avatarPhotoFor, useAvatarVersion } from '../../addressbook/avatarStore';
import { useFileUrl } from '../../core/ui/fileUrl';
import { Icon } from '../../core/ui/Icon';
import { Picture } from '../../core/ui/Picture';
import { isAnonymous, isConferenceUri } from '../../foundation/addresses';
import { generateMaterialColor } from '../../foundation/materialColors';
import { avatarLabel } from './avatarLabel';
import { Gravatar } from './Gravatar';

export interface UserIconProps {
  identity: AvatarIdentity | null | undefined;
  size?: number;
  /** Without the picture that the store has: as somebody looks once it is taken away. */
  noStoredAvatar?: boolean;
}

const DEFAULT_SIZE = 50;

/** Stands for a person or a room: a picture, else initials on a colour that belongs to the address. */
export function UserIcon({ identity, noStoredAvatar = false, size }: UserIconProps): ReactElement | null {
  useAvatarVersion();
  if (!identity) return null;
  const diameter = size || DEFAULT_SIZE;
  const source = (!noStoredAvatar && avatarPhotoFor(identity)) || identity.photo;
  const sign = <Sign identity={identity} size={diameter} />;
  if (!source) return sign;
  return (
    <Portrait key={identity.uri} source={source} address={identity.uri ?? ''} size={diameter}>
      {sign}
    </Portrait>
  );
}

interface PortraitProps {
  source: string;
  address: string;
  size: number;
  /** Shown until the picture is there, and when it never comes. */
  children: ReactElement;
}

function Portrait({ source, address, size, children }: PortraitProps): ReactElement {
  /** Stays until the next one is there: a picture that the server has taken over looks as before. */
  const [shown, setShown] = useState<string | null>(null);
  const { failed, isMissing, url } = useFileUrl(source);
  useEffect(() => {
    if (isMissing) console.log('[UserIcon] photo load failed for', address, '— falling back to initials');
  }, [address, isMissing]);
  return (
    <View aria-hidden style={{ width: size, height: size }}>
      {shown && !isMissing ? null : children}
      {[...new Set([shown, url])].map((one) =>
        one && !isMissing ? (
          <Picture
            key={one}
            address={one}
            onLoad={() => setShown(one)}
            onError={one === url ? failed : undefined}
            style={[styles.picture, circle(size)]}
          />
        ) : null,
      )}
    </View>
  );
}

function Sign({ identity, size }: { identity: AvatarIdentity; size: number }): ReactElement {
  const { uri = '' } = identity;
  const label = avatarLabel(identity);
  const icon = isAnonymous(uri) ? 'robber' : isConferenceUri(uri) ? 'account-group' : label ? null : 'account';
  return (
    <View aria-hidden style={[styles.sign, circle(size), { backgroundColor: generateMaterialColor(uri)[300] }]}>
      {icon ? (
        <Icon name={icon} size={Math.round(0.6 * size)} color={INK} />
      ) : (
        <Text style={[styles.label, { fontSize: 0.38 * size, lineHeight: 0.5 * size }]}>{label}</Text>
      )}
    </View>
  );
}

export interface AvatarOrGravatarProps extends UserIconProps {
  /** What is asked of the image service. */
  gravatarSize?: number | string;
  gravatarStyle?: StyleProp<ImageStyle>;
}

/** The same, for contacts of whom there may be nothing but an e-mail address: its owner may have published a picture. */
export function AvatarOrGravatar({
  identity,
  size = DEFAULT_SIZE,
  gravatarSize = size,
  gravatarStyle = circle(size),
  ...others
}: AvatarOrGravatarProps): ReactElement | null {
  useAvatarVersion();
  const icon = <UserIcon identity={identity} size={size} {...others} />;
  if (!identity?.email || identity.photo || avatarPhotoFor(identity)) return icon;
  const options = { email: identity.email, parameters: { size: gravatarSize, d: 'mm' } };
  return (
    <View aria-hidden>
      {icon}
      <Gravatar options={options} style={[styles.picture, gravatarStyle]} />
    </View>
  );
}

const circle = (size: number): { width: number; height: number; borderRadius: number } => ({
  width: size,
  height: size,
  borderRadius: size / 2,
});

/** Dark, since the colours go up to a light yellow. */
const INK = '#12181E';

const styles = StyleSheet.create({
  picture: { position: 'absolute', top: 0, left: 0 },
  sign: { alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
  label: { color: INK, fontWeight: '500', letterSpacing: 0 },
});
