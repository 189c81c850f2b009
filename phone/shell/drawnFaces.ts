const PIXELS = 192;

/** Photos for some people of a new phone's book, by card. */
const faces: [recordID: string, ground: string, skin: string, hair: string, clothes: string][] = [
  ['1', '#8fc1b5', '#f0c9a4', '#5b3524', '#33526e'],
  ['2', '#e2b45c', '#8d5a3b', '#1f1512', '#7c2f3a'],
  ['4', '#a9b8dd', '#d9a57c', '#2b2b33', '#3d6b4a'],
];

async function draw([, ground, skin, hair, clothes]: (typeof faces)[number]): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(PIXELS, PIXELS);
  const pen = canvas.getContext('2d')!;
  const disc = (color: string, x: number, y: number, width: number, height: number): void => {
    pen.fillStyle = color;
    pen.beginPath();
    pen.ellipse(x, y, width, height, 0, 0, 2 * Math.PI);
    pen.fill();
  };
  pen.fillStyle = ground;
  pen.fillRect(0, 0, PIXELS, PIXELS);
  disc(clothes, 96, 200, 78, 62);
  disc(hair, 96, 78, 50, 54);
  disc(skin, 96, 142, 18, 26);
  disc(skin, 96, 92, 40, 48);
  disc(hair, 96, 48, 42, 20);
  for (const x of [80, 112]) disc('#20242c', x, 90, 4, 5);
  disc('#a5483f', 96, 116, 12, 4);
  const picture = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 });
  return new Uint8Array(await picture.arrayBuffer());
}

export const drawnFaces = async (): Promise<Map<string, Uint8Array>> =>
  new Map(await Promise.all(faces.map(async (face) => [face[0], await draw(face)] as const)));
