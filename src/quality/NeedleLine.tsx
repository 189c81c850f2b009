import type { ReactElement } from 'react';
import { Line } from 'react-native-svg';
import { type Half, polar } from './dialGeometry';

interface NeedleLineProps {
  angle: number;
  length: number;
  centre: Half;
  color: string;
  width: number;
}

export function NeedleLine({ angle, centre, color, length, width }: NeedleLineProps): ReactElement {
  const { x, y } = polar(angle, length, centre);
  return <Line x1={centre.x} y1={centre.y} x2={x} y2={y} stroke={color} strokeWidth={width} strokeLinecap="round" />;
}
