/*
 * Holds one palette for day and one for night.
 */
import { darkMode } from '../core/ui/darkMode';

export interface GaugeColors {
  ground: string;
  text: string;
  quiet: string;
  main: string;
  down: string;
  up: string;
}

const day: GaugeColors = {
  ground: '#ffffff',
  text: '#1c2733',
  quiet: '#555555',
  main: '#1565c0',
  down: '#1565c0',
  up: '#2e7d32',
};
const night: GaugeColors = {
  ground: '#000000',
  text: '#ffffff',
  quiet: '#bbbbbb',
  main: '#3498db',
  down: '#5eb1ff',
  up: '#7ed957',
};

/**
 * Asked anew with each call, so a view that renders after a change of mode gets the other palette.
 */
export const gaugeColors = (): GaugeColors => (darkMode.isDark() ? night : day);
