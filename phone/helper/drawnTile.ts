const SIZE = 256;
/** In degrees. At least two lines cross each tile. */
const steps = [30, 20, 10, 5, 2, 1, 0.5, 0.2, 0.1, 0.05, 0.02, 0.01, 0.005, 0.002, 0.001, 0.0005, 0.0002, 0.0001];

const latitudeAt = (row: number, tiles: number): number =>
  (Math.atan(Math.sinh(Math.PI * (1 - (2 * row) / tiles))) * 180) / Math.PI;
const rowAt = (latitude: number, tiles: number): number =>
  ((1 - Math.asinh(Math.tan((latitude * Math.PI) / 180)) / Math.PI) / 2) * tiles;

/** A map without a country: lines of latitude and longitude, and their figures. */
export function drawnTile(zoom: number, x: number, y: number): string {
  const tiles = 2 ** zoom;
  const [west, east] = [(x / tiles) * 360 - 180, ((x + 1) / tiles) * 360 - 180];
  const [north, south] = [latitudeAt(y, tiles), latitudeAt(y + 1, tiles)];
  const step = steps.find((degrees) => degrees <= (east - west) / 2) ?? steps.at(-1)!;
  const decimals = Math.max(0, Math.ceil(-Math.log10(step)));
  const lines: string[] = [];
  for (let mark = Math.ceil(west / step); mark * step < east; mark++) {
    const at = (((mark * step - west) / (east - west)) * SIZE).toFixed(1);
    lines.push(`<path d="M${at} 0v${SIZE}"/><text x="${at}" y="12" dx="3">${(mark * step).toFixed(decimals)}</text>`);
  }
  for (let mark = Math.ceil(south / step); mark * step < north; mark++) {
    const at = ((rowAt(mark * step, tiles) - y) * SIZE).toFixed(1);
    lines.push(`<path d="M0 ${at}h${SIZE}"/><text x="4" y="${at}" dy="-3">${(mark * step).toFixed(decimals)}</text>`);
  }
  const ground = (x + y) % 2 ? '#f3efe6' : '#eef2e6';
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE}" height="${SIZE}"><path fill="${ground}" d="M0 0h${SIZE}v${SIZE}H0z"/><g stroke="#b9c4ae" fill="none">${lines.join('')}</g><style>text{font:10px sans-serif;fill:#7d8a70;stroke:none}</style></svg>`;
}
