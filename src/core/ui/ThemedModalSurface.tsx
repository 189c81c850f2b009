import { type ReactElement, useState } from 'react';
import { StyleSheet } from 'react-native';
import { Surface, type SurfaceProps, ThemeProvider } from 'react-native-paper';
import { darkMode } from './darkMode';
import { modalStyles } from './modalStyles';
import { DialogPalette, getAppPaperTheme } from './paperTheme';

/**
 * The card on which dialogs draw. It keeps the colours that it opened with, and takes the first focus, so that no Enter
 * key presses the first button unread.
 */
export function ThemedModalSurface({ style, children, ...others }: SurfaceProps): ReactElement {
  const [palette] = useState(() => darkMode.getTheme());
  const [theme] = useState(getAppPaperTheme);
  const ground = palette.isDark ? modalStyles.nightSurface : { backgroundColor: theme.colors.surface };
  return (
    <DialogPalette value={palette}>
      <ThemeProvider theme={theme}>
        <Surface tabIndex={0} {...others} style={[styles.card, style, ground]}>
          {children}
        </Surface>
      </ThemeProvider>
    </DialogPalette>
  );
}

const styles = StyleSheet.create({ card: { outlineWidth: 0, outlineStyle: 'solid' } });
