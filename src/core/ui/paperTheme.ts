import { createContext, useContext } from 'react';
import { MD3DarkTheme, MD3LightTheme, type MD3Theme } from 'react-native-paper';
import { withBoldText } from './boldText';
import { darkMode } from './darkMode';
import type { ThemePalette } from './palettes';

let built: { palette: ThemePalette; theme: MD3Theme } | null = null;

/** The toolkit's theme for the current palette: the same object until the palette changes. */
export function getAppPaperTheme(): MD3Theme {
  const palette = darkMode.getTheme();
  if (built?.palette !== palette) built = { palette, theme: buildTheme(palette) };
  return built.theme;
}

function buildTheme(palette: ThemePalette): MD3Theme {
  const stock = palette.isDark ? MD3DarkTheme : MD3LightTheme;
  const surface = dialogSurface(palette);
  return {
    ...stock,
    dark: palette.isDark,
    roundness: 2,
    fonts: withBoldText(withEmojis(stock.fonts)),
    colors: {
      ...stock.colors,
      primary: '#337ab7',
      onPrimary: '#FFFFFF',
      surface,
      surfaceVariant: surface,
      // Level 0 stays see-through: icon buttons stand on it, and would draw a disc on anything that isn't a surface.
      elevation: {
        ...stock.colors.elevation,
        level1: surface,
        level2: surface,
        level3: surface,
        level4: surface,
        level5: surface,
      },
      background: palette.background,
      onSurface: palette.textPrimary,
      onBackground: palette.textPrimary,
      onSurfaceVariant: palette.textSecondary,
      outline: palette.divider,
      outlineVariant: palette.divider,
      backdrop: 'rgba(0,0,0,0.5)',
    },
  };
}

/** In the browser, the toolkit's list names a font for which some computers draw emojis as boxes. */
const withEmojis = (fonts: MD3Theme['fonts']): MD3Theme['fonts'] =>
  Object.fromEntries(
    Object.entries(fonts).map(([name, font]) => [
      name,
      { ...font, fontFamily: font.fontFamily.replace('"Helvetica Neue", Helvetica, ', '') },
    ]),
  ) as MD3Theme['fonts'];

const dialogSurface = (palette: ThemePalette): string => (palette.isDark ? palette.surface : '#FFFFFF');

export interface ModalColors {
  isDark: boolean;
  surface: string;
  /** Behind dialogs that fill the screen. */
  background: string;
  textPrimary: string;
  textSecondary: string;
  divider: string;
  accent: string;
  link: string;
  /** Fields, blocks and cards inside a dialog, just off its ground. */
  panel: string;
  /** Errors and warnings that can't be taken back, as text. */
  danger: string;
}

export const getModalColors = (): ModalColors => colorsOf(darkMode.getTheme());

function colorsOf(palette: ThemePalette): ModalColors {
  const { isDark, background, textPrimary, textSecondary, divider, accent } = palette;
  return {
    isDark,
    surface: dialogSurface(palette),
    background,
    textPrimary,
    textSecondary,
    divider,
    accent,
    link: isDark ? '#6FB2E8' : '#1565c0',
    panel: isDark ? '#3A3A3A' : '#F0F3F6',
    danger: isDark ? '#FF8A80' : '#C62828',
  };
}

/** The palette that an open dialog keeps though the app's has changed, for everything that is drawn inside it. */
export const DialogPalette = createContext<ThemePalette | null>(null);

/** The colours that fit where the component stands: those of the dialog around it, else the current ones. */
export const useModalColors = (): ModalColors => colorsOf(useContext(DialogPalette) ?? darkMode.getTheme());
