import type { TextStyle } from 'react-native';
import type { SafeElement } from '../../../foundation/safeHtml';

const words = (text: string): string[] => text.split(' ');

const bold: TextStyle = { fontWeight: 'bold' };
const looks = new Map<string, TextStyle>([
  ...words('b strong th dt h4 h5 h6 legend caption').map((tag) => [tag, bold] as const),
  ...words('i em cite dfn var address').map((tag) => [tag, { fontStyle: 'italic' }] as const),
  ...words('u ins').map((tag) => [tag, { textDecorationLine: 'underline' }] as const),
  ...words('s strike del').map((tag) => [tag, { textDecorationLine: 'line-through' }] as const),
  ...words('small sub sup').map((tag) => [tag, { fontSize: 13 }] as const),
  ['h1', { ...bold, fontSize: 22, lineHeight: 28 }],
  ['h2', { ...bold, fontSize: 20, lineHeight: 26 }],
  ['h3', { ...bold, fontSize: 18, lineHeight: 24 }],
]);

/** In letters of one width. */
export const typedElements = new Set(words('code kbd samp tt pre'));
/** With some space around them. */
export const paragraphs = new Set(words('p h1 h2 h3 h4 h5 h6 dl figure fieldset'));
/** They begin a line of their own, like paragraphs. */
export const lineElements = new Set(
  words('address article aside caption center dd div dt figcaption footer header legend li main nav section'),
);

/** How an element draws the text in it. Its colours are the bubble's, and so are its measures. */
export function lookOf({ style, tag }: SafeElement): TextStyle {
  return { ...looks.get(tag), ...written(style) };
}

/** The style that was written into the element itself. */
function written(style: Record<string, string>): TextStyle {
  const { 'font-style': slant, 'font-weight': weight = '', 'text-decoration': line = '' } = style;
  return {
    ...(/^(?:bold|[6-9]00)/.test(weight) && bold),
    ...(/^(?:normal|[1-5]00)/.test(weight) && { fontWeight: 'normal' }),
    ...(slant === 'italic' && { fontStyle: 'italic' }),
    ...(line.includes('underline') && { textDecorationLine: 'underline' }),
    ...(line.includes('line-through') && { textDecorationLine: 'line-through' }),
  };
}

export function alignmentOf({ attributes, style, tag }: SafeElement): TextStyle['textAlign'] | null {
  if (tag === 'center') return 'center';
  const wanted = style['text-align'] ?? attributes['align'];
  return wanted === 'center' || wanted === 'right' || wanted === 'left' ? wanted : null;
}
