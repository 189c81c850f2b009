// Everything here runs in a page: no function can see anything outside itself.

export interface Face {
  wall: string;
  skin: string;
  hair: string;
  clothes: string;
  look: 'long' | 'bun' | 'beard' | 'glasses';
}

/** Somebody who sits at home before the phone, and moves a little: pictures as JPEG in base64, one after the other. */
export async function filmPerson({ face, pictures }: { face: Face; pictures: number }): Promise<string[]> {
  const [width, height] = [640, 480];
  const canvas = new OffscreenCanvas(width, height);
  const pen = canvas.getContext('2d')!;
  const disc = (color: string, x: number, y: number, across: number, down: number): void => {
    pen.fillStyle = color;
    pen.beginPath();
    pen.ellipse(x, y, across, down, 0, 0, 2 * Math.PI);
    pen.fill();
  };
  const box = (color: string, x: number, y: number, wide: number, high: number, round = 0): void => {
    pen.fillStyle = color;
    pen.beginPath();
    pen.roundRect(x, y, wide, high, round);
    pen.fill();
  };
  const drawRoom = (): void => {
    box(face.wall, 0, 0, width, height);
    const light = pen.createLinearGradient(0, 0, width, height);
    light.addColorStop(0, 'rgba(255, 255, 255, 0.35)');
    light.addColorStop(1, 'rgba(0, 0, 0, 0.25)');
    pen.fillStyle = light;
    pen.fillRect(0, 0, width, height);
    box('#f4f1e8', 212, 30, 84, 104, 3); // a window
    box('#b9d9ec', 219, 37, 70, 90);
    box('#f4f1e8', 251, 37, 5, 90);
    box('#7a5a40', 372, 122, 110, 8, 2); // a shelf with books
    for (const [place, color] of ['#a94f4a', '#d9a441', '#4c7a6d', '#47618c', '#c9c2b2'].entries())
      box(color, 380 + place * 15, 76 + (place % 3) * 6, 12, 46 - (place % 3) * 6, 1);
  };
  const drawPerson = (moment: number): void => {
    const turn = Math.sin(moment * 2 * Math.PI);
    const [x, y] = [320 + 5 * turn, 236 + 2 * Math.cos(moment * 4 * Math.PI)];
    const { clothes, hair, look, skin } = face;
    if (look === 'long') box(hair, x - 84, y - 70, 168, 216, 70);
    if (look === 'bun') disc(hair, x, y - 118, 30, 28);
    disc(clothes, 320, 500, 158, 142);
    box(skin, x - 27, y + 60, 54, 80, 24);
    disc('rgba(0, 0, 0, 0.12)', x, y + 84, 30, 16);
    disc(hair, x, y - 22, 80, 92);
    for (const side of [-1, 1]) disc(skin, x + side * 70, y + 8, 11, 17);
    disc(skin, x, y + 8, 68, 84);
    if (look === 'beard') {
      disc(hair, x, y + 54, 56, 44);
      disc(skin, x, y + 18, 54, 48);
    }
    pen.save();
    pen.beginPath();
    pen.ellipse(x, y + 4, 71, 88, 0, 0, 2 * Math.PI);
    pen.clip();
    disc(hair, x - 18 + 2 * turn, y - 76, 84, 44);
    pen.restore();
    const isBlinking = moment > 0.46 && moment < 0.5;
    for (const side of [-1, 1]) {
      const eye = x + side * 27 + 3 * turn;
      disc('#ffffff', eye, y + 2, 10, isBlinking ? 1 : 7);
      disc('#2b2622', eye + turn, y + 2, 5, isBlinking ? 1 : 6);
      box(hair, eye - 13, y - 20, 26, 5, 3);
      if (look !== 'glasses') continue;
      pen.strokeStyle = '#2e3138';
      pen.lineWidth = 3.5;
      pen.beginPath();
      pen.roundRect(eye - 18, y - 11, 36, 27, 11);
      pen.stroke();
    }
    disc('rgba(0, 0, 0, 0.13)', x + 3 * turn, y + 28, 8, 5);
    const smile = 20 + 3 * Math.sin(moment * 6 * Math.PI);
    pen.fillStyle = '#ffffff';
    pen.strokeStyle = '#a5524c';
    pen.lineWidth = 4;
    pen.beginPath();
    pen.ellipse(x + 3 * turn, y + 46, smile, 11, 0, 0, Math.PI);
    pen.closePath();
    pen.fill();
    pen.stroke();
  };
  const film: string[] = [];
  for (let picture = 0; picture < pictures; picture += 1) {
    drawRoom();
    pen.save();
    pen.translate(64, 66); // phones held upright show the middle alone
    pen.scale(0.8, 0.8);
    drawPerson(picture / pictures);
    pen.restore();
    const bytes = new Uint8Array(
      await (await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 })).arrayBuffer(),
    );
    film.push(btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join('')));
  }
  return film;
}

/** Of an evening at a lake; its owner picks it from the phone's library. */
export async function pickPhoto(): Promise<void> {
  const canvas = new OffscreenCanvas(1200, 800);
  const pen = canvas.getContext('2d')!;
  const fade = (from: number, to: number, ...colors: string[]): CanvasGradient => {
    const gradient = pen.createLinearGradient(0, from, 0, to);
    for (const [place, color] of colors.entries()) gradient.addColorStop(place / (colors.length - 1), color);
    return gradient;
  };
  const hills = (color: string | CanvasGradient, level: number, rise: number, pace: number): void => {
    pen.fillStyle = color;
    pen.beginPath();
    pen.moveTo(0, 480);
    for (let x = 0; x <= 1200; x += 8)
      pen.lineTo(
        x,
        level - rise * (Math.sin(x * pace) + 0.45 * Math.sin(x * pace * 2.7 + 1) + 0.15 * Math.sin(x * 0.09)),
      );
    pen.lineTo(1200, 480);
    pen.fill();
  };
  pen.fillStyle = fade(0, 480, '#3b4f86', '#c8799a', '#f7b26b', '#fde3a7');
  pen.fillRect(0, 0, 1200, 480);
  pen.fillStyle = '#fff3cf';
  pen.beginPath();
  pen.arc(760, 385, 46, 0, 2 * Math.PI);
  pen.fill();
  hills('#8d6d97', 350, 70, 0.006);
  hills('#5a4a7c', 405, 46, 0.009);
  hills('#2f2e54', 455, 22, 0.013);
  pen.fillStyle = fade(480, 800, '#f2b681', '#8d6b96', '#2d3a68');
  pen.fillRect(0, 480, 1200, 320);
  for (let line = 0; line < 60; line += 1) {
    const y = 486 + line * 5.2;
    pen.fillStyle = `rgba(255, 240, 200, ${0.55 - line * 0.008})`;
    pen.fillRect(760 - 40 - line * 1.6 + 30 * Math.sin(line * 1.9), y, 80 + line * 2, 2.2);
  }
  pen.fillStyle = '#1d2140'; // a boat
  pen.beginPath();
  pen.moveTo(330, 610);
  pen.quadraticCurveTo(420, 668, 520, 610);
  pen.fill();
  pen.fillRect(424, 470, 5, 142);
  pen.fillStyle = '#f6ead7';
  pen.beginPath();
  pen.moveTo(434, 474);
  pen.lineTo(506, 598);
  pen.lineTo(434, 598);
  pen.fill();
  const content = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 });
  const { answer, whenAsked } = window.phone.controls;
  answer(await whenAsked('library'), [{ name: 'lake.jpg', type: 'image/jpeg', content }] as never);
}
