import { type ReactElement, useState } from 'react';
import type { ViewStyle } from 'react-native';
import { Surface, type SurfaceProps, ThemeProvider } from 'react-native-paper';
import { getAppPaperTheme } from './paperTheme';

/** The ground of every dialog, lighter than the screen behind it at night. */
function dialogGround(): ViewStyle {
  const { dark, colors } = getAppPaperTheme();
  return dark
    ? { backgroundColor: '#2A2A2A', borderWidth: 1, borderColor: 'rgba(255,255,255,0.22)' }
    : { backgroundColor: colors.surface };
}

/** The card on which dialogs draw. It keeps the colours that it opened with. */
export function ThemedModalSurface({ style, children, ...others }: SurfaceProps): ReactElement {
  const [theme] = useState(getAppPaperTheme);
  const [ground] = useState(dialogGround);
  return (
    <ThemeProvider theme={theme}>
      <Surface {...others} style={[style, ground]}>
        {children}
      </Surface>
    </ThemeProvider>
  );
}
