import type { ReactElement } from 'react';
import { type StyleProp, StyleSheet, Text as Run, type TextStyle, View } from 'react-native';
import { Text } from 'react-native-paper';
import type { BubbleColors } from './bubbleColors';
import { openLink } from './openLink';
import { pressedByKeys } from './pressedByKeys';
import { textRuns } from './textRuns';

export interface CustomMessageTextProps {
  text: string;
  colors: BubbleColors;
  /** Kept free behind the last word. */
  endSpace?: number;
}

/** A text, with its links and hashtags. */
export const CustomMessageText = ({ colors, endSpace = 0, text }: CustomMessageTextProps): ReactElement => (
  <Text style={[styles.text, fewEmoji.test(text) && styles.emoji, { color: colors.text }]}>
    {textRuns(text).map((run, place) => {
      if (run.kind === 'plain') return run.text;
      if (run.kind === 'link') return <Link key={place} text={run.text} address={run.text} color={colors.link} />;
      return (
        <Run key={place} style={{ color: colors.hashtag }}>
          {run.text}
        </Run>
      );
    })}
    {endSpace > 0 ? <View style={{ width: endSpace, height: 1 }} /> : null}
  </Text>
);

/** Up to three, and nothing else: they may speak louder than words. */
const fewEmoji =
  /^(?:(?:\p{RI}{2}|\p{Extended_Pictographic})(?:\p{Emoji_Modifier}|\uFE0F|\u200D\p{Extended_Pictographic})*\s*){1,3}$/u;

interface LinkProps {
  text: string;
  address: string;
  color: string;
  style?: StyleProp<TextStyle>;
}

export const Link = ({ address, color, style, text }: LinkProps): ReactElement => (
  <Run
    role="link"
    aria-label={text}
    style={[style, styles.link, { color }]}
    {...pressedByKeys(() => openLink(address))}
  >
    {text}
  </Run>
);

const styles = StyleSheet.create({
  // Texts begin where their own language begins them.
  text: { fontSize: 16, lineHeight: 22, letterSpacing: 0, textAlign: 'auto', writingDirection: 'auto' },
  emoji: { fontSize: 34, lineHeight: 42 },
  link: { textDecorationLine: 'underline' },
});
