export interface SketchedRoom {
  view: 'audio' | 'video';
  isLandscape: boolean;
  self: string;
  /** Whose pictures move. */
  others: readonly string[];
  pinned: readonly { label: string; isSelf: boolean }[];
  isSelfShown: boolean;
}

const WIDTH = 22;
const cell = (text: string): string => (text.length >= WIDTH ? `${text.slice(0, WIDTH - 1)}~` : text.padEnd(WIDTH));
const border = (columns: number): string => `+${`${'-'.repeat(WIDTH + 2)}+`.repeat(columns)}`;
const row = (...texts: string[]): string => `| ${texts.map(cell).join(' | ')} |`;
const box = (text: string): string[] => [border(1), row(''), row(text), row(''), border(1)];
const pair = (one: string, other: string, isLandscape: boolean): string[] =>
  isLandscape ? [border(2), row(one, other), border(2)] : [border(1), row(one), border(1), row(other), border(1)];

/** The screen as text, for whoever reads the log of somebody who saw something odd. */
export function sketchRoom(room: SketchedRoom): string[] {
  const { isLandscape, others, pinned, view } = room;
  const isSelfPinned = pinned.some(({ isSelf }) => isSelf);
  const heading =
    `layout — ${view.toUpperCase()} view, ${isLandscape ? 'landscape' : 'portrait'}, visible=${others.length}, ` +
    `pinned=${pinned.length}${isSelfPinned ? ' (self pinned)' : ''}`;
  if (view === 'audio') return [heading, ...sketchList(room)];
  return [heading, ...(pinned.length > 0 ? sketchPinned(room) : sketchGrid(room))];
}

const sketchList = ({ isSelfShown, others, self }: SketchedRoom): string[] => [
  border(1),
  ...[self, ...others].map((label) => row(label)),
  border(1),
  isSelfShown ? '(mirror PIP shown right-middle)' : '(mirror PIP hidden)',
];

function sketchPinned({ isLandscape, others, pinned }: SketchedRoom): string[] {
  const [first, second] = pinned.map(({ label }) => `${label} [pin]`) as [string, string?];
  const left = others.length - pinned.filter(({ isSelf }) => !isSelf).length;
  return [
    ...(second === undefined ? box(first) : pair(first, second, isLandscape)),
    ...(left > 0 ? [`(off-matrix remotes: ${left})`] : []),
    ...(pinned.some(({ isSelf }) => isSelf) ? [] : ['(self off-matrix — PIP suppressed while pinned mode is on)']),
  ];
}

function sketchGrid({ isLandscape, isSelfShown, others, self }: SketchedRoom): string[] {
  const hasSelf = others.length < 2 || others.length === 3;
  const [first, second, third = '-', fourth = '-'] = hasSelf ? [self, ...others] : others;
  const tiles =
    others.length === 0
      ? box(first!)
      : others.length === 1 || others.length === 2
        ? pair(first!, second!, isLandscape)
        : [border(2), row(first!, second!), border(2), row(third, fourth), border(2)];
  const own = isSelfShown ? `(self in floating PIP: ${self})` : '(self PIP hidden — mirror off or camera muted)';
  return [
    ...tiles,
    ...(hasSelf ? [] : [own]),
    ...(others.length > 4 ? [`(side-strip thumbnails: ${others.length - 4} more remotes)`] : []),
  ];
}
