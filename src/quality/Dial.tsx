import { memo, type ReactElement, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Circle, Path, Svg, Text as SvgText } from 'react-native-svg';
import { angleOf, arcPath } from './dialGeometry';
import { NeedleLine } from './NeedleLine';

export interface Needle {
  value: number;
  max: number;
  color: string;
}

export interface DialProps {
  arcColor: string;
  needles: readonly Needle[];
  centerLabel: string;
  labelColor: string;
  caption: ReactNode;
}

const CENTRE = { x: 41.5, y: 44 };

/** A small half circle with a needle for each of its values. */
export const Dial = memo(function Dial({
  arcColor,
  caption,
  centerLabel,
  labelColor,
  needles,
}: DialProps): ReactElement {
  return (
    <View style={styles.dial}>
      <Svg width={83} height={49}>
        <Path d={arcPath(0, 180, 37.5)} stroke={arcColor} strokeWidth={3} strokeLinecap="round" fill="none" />
        {needles.map(({ color, max, value }, place) => (
          <NeedleLine key={place} angle={angleOf(value, max)} length={35.5} centre={CENTRE} color={color} width={1.6} />
        ))}
        <Circle cx={CENTRE.x} cy={CENTRE.y} r={2.2} fill="#ffffff" />
        <SvgText
          fontFamily="sans-serif"
          x={CENTRE.x}
          y={29}
          fontSize={13}
          fontWeight="bold"
          textAnchor="middle"
          fill={labelColor}
        >
          {centerLabel}
        </SvgText>
      </Svg>
      {caption}
    </View>
  );
});

const styles = StyleSheet.create({ dial: { alignItems: 'center' } });
