const profileNames: Readonly<Record<number, (flags: number) => string>> = {
  66: (flags) => (flags & 0x40 ? 'Constrained Baseline' : 'Baseline'),
  77: (flags) => (flags & 0x80 ? 'Constrained Baseline' : 'Main'),
  88: (flags) => (flags & 0x80 ? (flags & 0x40 ? 'Constrained Baseline' : 'Baseline') : 'Extended'),
  100: (flags) => (flags === 0x0c ? 'Constrained High' : 'High'),
  110: () => 'High 10',
  122: () => 'High 4:2:2',
  244: () => 'High 4:4:4',
};

/** "42e01f", as it stands in an offer, is "Constrained Baseline 3.1". */
export function h264ProfileLevelName(id: unknown): string | null {
  if (typeof id !== 'string' || !/^[\da-f]{6}$/i.test(id)) return null;
  const [profile = 0, flags = 0, level = 0] = [0, 2, 4].map((start) => Number.parseInt(id.slice(start, start + 2), 16));
  const name = profileNames[profile]?.(flags);
  if (!name) return null;
  const isLevel1b = level === 9 || (level === 11 && (flags & 0x10) !== 0);
  return `${name} ${isLevel1b ? '1b' : (level / 10).toFixed(1)}`;
}
