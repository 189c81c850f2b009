export interface ThemePalette {
  readonly name: 'day' | 'night';
  readonly isDark: boolean;
  readonly appBarBackground: string;
  readonly background: string;
  readonly surface: string;
  readonly textPrimary: string;
  readonly textSecondary: string;
  readonly divider: string;
  readonly bubbleIncoming: string;
  readonly bubbleOutgoing: string;
  readonly bubbleIncomingText: string;
  readonly bubbleOutgoingText: string;
  /** Marks the selected choice in lists and menus. */
  readonly accent: string;
}

export const dayPalette: ThemePalette = {
  name: 'day',
  isDark: false,
  appBarBackground: '#436294',
  background: '#EDEDED',
  surface: '#E0E0E0',
  textPrimary: '#111B21',
  textSecondary: '#667781',
  divider: '#E9EDEF',
  bubbleIncoming: '#FFFFFF',
  bubbleOutgoing: '#D6EAF5',
  bubbleIncomingText: '#111B21',
  bubbleOutgoingText: '#111B21',
  accent: '#007CB5',
};

export const nightPalette: ThemePalette = {
  name: 'night',
  isDark: true,
  appBarBackground: '#436294',
  background: '#121212',
  surface: '#1F1F1F',
  textPrimary: '#FFFFFF',
  textSecondary: '#B0B0B0',
  divider: '#2A2A2A',
  bubbleIncoming: '#3B6EA5',
  bubbleOutgoing: '#FFFFFF',
  bubbleIncomingText: '#FFFFFF',
  bubbleOutgoingText: '#111B21',
  accent: '#25D366',
};

export interface NightBubbleColor {
  readonly id: string;
  readonly label: string;
  readonly color: string;
}

const blue: NightBubbleColor = { id: 'blue', label: 'Blue', color: nightPalette.bubbleIncoming };

/** What incoming bubbles may look like at night, in the order shown. */
export const NIGHT_BUBBLE_COLORS: readonly NightBubbleColor[] = [
  blue,
  { id: 'green', label: 'Green', color: 'green' },
  { id: 'teal', label: 'Teal', color: '#00796B' },
  { id: 'brown', label: 'Brown', color: '#795548' },
  { id: 'plum', label: 'Plum', color: '#7E57C2' },
  { id: 'slate', label: 'Slate', color: '#546E7A' },
];

export const resolveNightBubbleColor = (id: string): NightBubbleColor =>
  NIGHT_BUBBLE_COLORS.find((choice) => choice.id === id) ?? blue;
