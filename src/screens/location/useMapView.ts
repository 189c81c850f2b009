import { useState } from 'react';
import type { MapTarget } from './StaticMap';
import type { Spot } from './mapPins';
import { clampZoom } from './tileGeometry';

/** How the user has turned a map. Nulls: it shows all there is. */
export interface MapView {
  zoom: number | null;
  focus: MapTarget | null;
  pan: Spot;
  /** The point of the way that the user looks at. */
  scrub: number | null;
}

export interface MapViewControls extends MapView {
  /** One step nearer or farther; `fitted` is what is seen without a choice. */
  zoomBy(step: 1 | -1, fitted: number): void;
  panBy(x: number, y: number): void;
  /** From one pin to the next. */
  focusNext(targets: readonly MapTarget[]): void;
  scrubTo(scrub: number): void;
  restore(): void;
}

const restored: MapView = { zoom: null, focus: null, pan: { x: 0, y: 0 }, scrub: null };
const NEAR = 17;

/** What is in the middle stays there. */
function zoomed(view: MapView, step: number, fitted: number): MapView {
  const from = view.zoom ?? fitted;
  const zoom = clampZoom(from + step);
  const scale = 2 ** (zoom - from);
  return zoom === view.zoom ? view : { ...view, zoom, pan: { x: view.pan.x * scale, y: view.pan.y * scale } };
}

export function useMapView(): MapViewControls {
  const [view, setView] = useState(restored);
  return {
    ...view,
    zoomBy: (step, fitted) => setView((before) => zoomed(before, step, fitted)),
    panBy: (x, y) => setView((before) => ({ ...before, pan: { x: before.pan.x + x, y: before.pan.y + y } })),
    focusNext: (targets) =>
      setView((before) => {
        const next = targets[(before.focus ? targets.indexOf(before.focus) + 1 : 0) % targets.length];
        return next ? { ...restored, focus: next, zoom: NEAR } : before;
      }),
    scrubTo: (scrub) => setView((before) => ({ ...before, scrub })),
    restore: () => setView(restored),
  };
}
