import { type ReactElement, useMemo } from 'react';
import { Path, Svg } from 'react-native-svg';
import { encode } from 'uqr';

export interface QrCodeProps {
  value: string;
  /** Points. */
  size: number;
  /** For a screen reader. */
  label?: string;
}

/** Black on white also at night: scanners expect it so. Leave a white margin around it. */
export function QrCode({ value, size, label = 'QR code' }: QrCodeProps): ReactElement {
  const { modules, dots } = useMemo(() => draw(value), [value]);
  return (
    <Svg width={size} height={size} viewBox={`0 0 ${modules} ${modules}`} accessibilityLabel={label} role="img">
      <Path d={`M0 0h${modules}v${modules}H0z`} fill="#fff" />
      {/* Crisp edges leave no hair lines between the rows. */}
      <Path d={dots} fill="#000" {...{ shapeRendering: 'crispEdges' }} />
    </Svg>
  );
}

function draw(value: string): { modules: number; dots: string } {
  const { data, size } = encode(value, { ecc: 'M', border: 0 });
  const dots = data.flatMap((row, y) => row.flatMap((isDark, x) => (isDark ? [`M${x} ${y}h1v1h-1z`] : [])));
  return { modules: size, dots: dots.join('') };
}
