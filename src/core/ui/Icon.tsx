import type { ReactElement } from 'react';
import { Text } from 'react-native';
import glyphs from '@react-native-vector-icons/material-design-icons/glyphmaps/MaterialDesignIcons.json';
import fontUrl from '@react-native-vector-icons/material-design-icons/fonts/MaterialDesignIcons.ttf?url';

const family = 'MaterialDesignIcons';
if (typeof document !== 'undefined' && 'fonts' in document) {
  const face = new FontFace(family, `url(${fontUrl})`);
  document.fonts.add(face);
  void face.load();
}

export type IconProps = { name: string; size: number; color?: string; testID?: string };

export function Icon({ name, size, color, testID }: IconProps): ReactElement {
  const code = (glyphs as Record<string, number>)[name];
  return (
    <Text
      testID={testID}
      selectable={false}
      aria-hidden
      style={{ fontFamily: family, fontSize: size, lineHeight: size, color }}
    >
      {code === undefined ? '?' : String.fromCodePoint(code)}
    </Text>
  );
}
