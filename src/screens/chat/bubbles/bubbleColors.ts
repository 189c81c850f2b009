import type { ThemePalette } from '../../../core/ui/darkMode';
import type { ChatMessage } from '../../../foundation/chatMessage';

export interface BubbleColors {
  ground: string;
  text: string;
  link: string;
  hashtag: string;
  time: string;
  /** Just off the ground: quotes, code, lines. */
  shade: string;
}

/** By day and by night. */
const onPinned: BubbleColors = {
  ground: '#2ecc71',
  text: '#111B21',
  link: '#0B3D91',
  hashtag: '#0B3D91',
  time: 'black',
  shade: 'rgba(0,0,0,0.1)',
};

/** The same from both sides, and whether or not it is pinned. */
const soundColors = ({ background, isDark }: ThemePalette): BubbleColors =>
  isDark
    ? {
        ground: background,
        text: 'white',
        link: '#FFFFFF',
        hashtag: '#BFE3FF',
        time: 'rgba(255,255,255,0.8)',
        shade: 'rgba(255,255,255,0.45)',
      }
    : {
        ground: '#FFFFFF',
        text: '#111B21',
        link: '#1E88E5',
        hashtag: '#1e90ff',
        time: '#667781',
        shade: 'rgba(0,0,0,0.12)',
      };

export function bubbleColors({ audio, direction, pinned }: ChatMessage, palette: ThemePalette): BubbleColors {
  if (audio) return soundColors(palette);
  const { bubbleIncoming, bubbleIncomingText, bubbleOutgoing, bubbleOutgoingText, isDark } = palette;
  const isIncoming = direction === 'incoming';
  if (pinned) return onPinned;
  const isLightText = isIncoming && isDark;
  return {
    ground: isIncoming ? bubbleIncoming : bubbleOutgoing,
    text: isIncoming ? bubbleIncomingText : bubbleOutgoingText,
    link: isLightText ? '#FFFFFF' : '#1E88E5',
    hashtag: isLightText ? '#BFE3FF' : '#1e90ff',
    time: isLightText ? 'white' : isDark ? 'black' : '#667781',
    shade: isLightText ? 'rgba(255,255,255,0.2)' : 'rgba(0,0,0,0.06)',
  };
}
