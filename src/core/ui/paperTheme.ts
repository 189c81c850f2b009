import { useState } from 'react';
import { MD3DarkTheme, MD3LightTheme, type MD3Theme } from 'react-native-paper';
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
    colors: {
      ...stock.colors,
      primary: '#337ab7',
      onPrimary: '#FFFFFF',
      surface,
      surfaceVariant: surface,
      elevation: {
        level0: surface,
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
  /** Errors and warnings that can't be taken back, as text. */
  danger: string;
}

export function getModalColors(): ModalColors {
  const palette = darkMode.getTheme();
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
    danger: isDark ? '#FF8A80' : '#C62828',
  };
}

/**
 * The colours for what stands on a `ThemedModalSurface`. An open dialog keeps the colours that it opened with, so its
 * texts must keep theirs too, or a change to night would write white on white.
 */
export const useModalColors = (): ModalColors => useState(getModalColors)[0];
