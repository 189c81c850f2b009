/** Who may be seen: participants, and the user. */
export interface Seen {
  id: string;
}

export interface Stalls {
  /** Whose picture has stopped. */
  stalled: ReadonlySet<string>;
  /** From whom nothing comes at all. */
  silent: ReadonlySet<string>;
}

export interface PictureView<Person extends Seen> extends Stalls {
  /** All others, in their order; no bridges. */
  people: readonly Person[];
  /** Whom the room has chosen to be seen, the user perhaps among them. */
  pinned: readonly Person[];
  /** Who has a place among the pictures. */
  occupants: readonly string[];
  /** Null while the user is not to be seen. */
  myself: Person | null;
  /** Over the others' pictures, and not among them. */
  floats: boolean;
}

export interface Arrangement<Person> {
  tiles: { person: Person; label: string | null }[];
  thumbnails: Person[];
  /** Whom the room has chosen, and nobody else. */
  showsSpeakers: boolean;
  /** The user's own picture, where it isn't among the tiles. */
  own: 'alone' | 'floating' | null;
}

const MOST_TILES = 4;

/** Who is seen where: at most four large, and the others small. */
export function arrange<Person extends Seen>(view: PictureView<Person>): Arrangement<Person> {
  const { floats, myself, occupants, people, pinned, silent, stalled } = view;
  const isSeen = ({ id }: Person): boolean => !stalled.has(id) && !silent.has(id);
  const speakers = pinned.filter(isSeen);
  if (speakers.length > 0)
    return {
      tiles: speakers
        .slice(0, MOST_TILES)
        .map((person, place) => ({ person, label: speakerLabel(pinned.length, place) })),
      thumbnails: [],
      showsSpeakers: true,
      own: null,
    };
  const others = people.filter(({ id }) => occupants.includes(id));
  const isAlone = !people.some(isSeen);
  const isTile = myself && !isAlone && !floats;
  const large = others.slice(0, isTile ? MOST_TILES - 1 : MOST_TILES);
  return {
    tiles: [...(isTile ? [myself] : []), ...large].map((person) => ({ person, label: null })),
    thumbnails: others.slice(large.length),
    showsSpeakers: false,
    own: !myself || isTile ? null : isAlone && large.length === 0 ? 'alone' : 'floating',
  };
}

function speakerLabel(pinned: number, place: number): string | null {
  if (pinned === 1) return 'Main speaker';
  return pinned === 2 ? `Speaker ${place + 1}` : null;
}

/** How many tiles stand beside and below each other. */
export function gridFor(tiles: number, isLandscape: boolean): { columns: number; rows: number } {
  if (tiles > 3) return { columns: 2, rows: 2 };
  const most = Math.max(1, tiles);
  return isLandscape ? { columns: most, rows: 1 } : { columns: 1, rows: most };
}

/** What the user should know of somebody's line. */
export function lineStatus({ latency, loss }: { latency: number | null; loss: number }): string {
  if (loss === 100) return 'No media';
  if (loss > 3) return `${loss}% loss`;
  return latency !== null && latency > 100 ? `${latency} ms` : '';
}
