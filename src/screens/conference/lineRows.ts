import { userPart } from '../../foundation/addressParts';
import type { LineFigures } from './MediaFigures';

export interface Line {
  id: string;
  address: string;
  isOwn: boolean;
  isStalled: boolean;
  figures: LineFigures | null;
}

const LATE_FROM_MS = 300;
const LOSSY_FROM = 3;

/** One line of text for each connection. One bad line gives all their columns, so that the figures stay below each other. */
export function lineRows(lines: readonly Line[]): { id: string; text: string; isStalled: boolean }[] {
  const others = lines.filter(({ isOwn, isStalled }) => !isOwn && !isStalled);
  const showsLatency = others.some(({ figures }) => (figures?.latency ?? 0) > LATE_FROM_MS);
  const showsLoss = others.some(({ figures }) => (figures?.loss ?? 0) > LOSSY_FROM);
  return lines.map(({ address, figures, id, isOwn, isStalled }) => {
    const name = `${userPart(address) || '?'}${isOwn ? ' *' : ''}`;
    if (isStalled) return { id, isStalled, text: `stalled   ${name}` };
    const latency = digits(isOwn ? 0 : (figures?.latency ?? 0), 3);
    const loss = digits(isOwn ? 0 : (figures?.loss ?? 0), 2);
    const columns = [
      figures ? `${(Math.max(0, figures.videoRate) / 1000).toFixed(1)} Mbps` : '–',
      ...(showsLatency ? [`${latency} ms`] : []),
      ...(showsLoss ? [`${loss}%`] : []),
      name,
    ];
    return { id, isStalled, text: columns.join('   ') };
  });
}

const digits = (value: number, count: number): string =>
  String(Math.min(Math.max(Math.round(value), 0), 10 ** count - 1)).padStart(count, '0');
