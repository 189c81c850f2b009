export interface Size {
  width: number;
  height: number;
}
export interface Point {
  x: number;
  y: number;
}

/** A picture that is drawn larger about the middle of its view, and then moved. */
export interface Zoom extends Point {
  scale: number;
}

export interface Measures {
  view: Size;
  /** As it was sent; null until the first frame. */
  picture: Size | null;
}

export const whole: Zoom = { scale: 1, x: 0, y: 0 };
export const MAX_ZOOM = 5;

const within = (value: number, least: number, most: number): number => Math.min(Math.max(value, least), most);

/** Where the whole picture lies in its view, before any zoom. */
function fitted({ picture, view }: Measures): Point & Size {
  if (!picture?.width || !picture.height) return { x: 0, y: 0, ...view };
  const fit = Math.min(view.width / picture.width, view.height / picture.height);
  const [width, height] = [picture.width * fit, picture.height * fit];
  return { x: (view.width - width) / 2, y: (view.height - height) / 2, width, height };
}

/** The picture's edges never leave those of the view, as long as it is large enough. */
export function clampZoom(zoom: Zoom, measures: Measures): Zoom {
  const scale = within(zoom.scale, 1, MAX_ZOOM);
  if (scale === 1) return whole;
  const { height, width } = fitted(measures);
  const free = (size: number, room: number): number => Math.max(0, (size * scale - room) / 2);
  const [x, y] = [free(width, measures.view.width), free(height, measures.view.height)];
  return { scale, x: within(zoom.x, -x, x), y: within(zoom.y, -y, y) };
}

/** For the buttons. */
export function stepZoom(zoom: Zoom, step: number, measures: Measures): Zoom {
  const scale = within(Math.round((zoom.scale + step) * 100) / 100, 1, MAX_ZOOM);
  const growth = scale / zoom.scale;
  return clampZoom({ scale, x: zoom.x * growth, y: zoom.y * growth }, measures);
}

/** What lies under `anchor`, the middle between two fingers, stays there. */
export function pinchZoom(start: Zoom, spread: number, anchor: Point, measures: Measures): Zoom {
  const scale = within(start.scale * spread, 1, MAX_ZOOM);
  const growth = scale / start.scale;
  const { height, width } = measures.view;
  return clampZoom(
    {
      scale,
      x: (anchor.x - width / 2) * (1 - growth) + start.x * growth,
      y: (anchor.y - height / 2) * (1 - growth) + start.y * growth,
    },
    measures,
  );
}

/** From a point of the view to fractions of the picture; null beside it. */
export function toPicture(point: Point, zoom: Zoom, measures: Measures): Point | null {
  const { height, width } = measures.view;
  const picture = fitted(measures);
  const x = (width / 2 + (point.x - width / 2 - zoom.x) / zoom.scale - picture.x) / picture.width;
  const y = (height / 2 + (point.y - height / 2 - zoom.y) / zoom.scale - picture.y) / picture.height;
  return x >= 0 && x <= 1 && y >= 0 && y <= 1 ? { x, y } : null;
}

/** The way back. */
export function toView(fractions: Point, zoom: Zoom, measures: Measures): Point {
  const { height, width } = measures.view;
  const picture = fitted(measures);
  const x = picture.x + fractions.x * picture.width;
  const y = picture.y + fractions.y * picture.height;
  return {
    x: width / 2 + (x - width / 2) * zoom.scale + zoom.x,
    y: height / 2 + (y - height / 2) * zoom.scale + zoom.y,
  };
}
