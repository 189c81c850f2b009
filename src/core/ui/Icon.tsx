import type { ReactElement } from 'react';
import { Path, Svg } from 'react-native-svg';
import { type IconName, icons } from './icons';

export type IconProps = { name: IconName; size: number; color?: string; testID?: string };

/** A long text beside it takes none of its width. */
const whole = { flexShrink: 0 } as const;

export const Icon = ({ name, size, color = 'black', testID }: IconProps): ReactElement => (
  <Svg testID={testID} width={size} height={size} viewBox="0 0 24 24" style={whole} aria-hidden>
    <Path d={icons[name]} fill={color} />
  </Svg>
);
