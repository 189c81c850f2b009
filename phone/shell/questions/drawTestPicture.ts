const WIDTH = 1200;
const HEIGHT = 1600;

/** What the phone's camera sees: a landscape that tells one shot from the next by its time and its sun. */
export function drawTestPicture(canvas: HTMLCanvasElement, taken: Date): void {
  canvas.width = WIDTH;
  canvas.height = HEIGHT;
  const pen = canvas.getContext('2d')!;
  const fill = (color: string | CanvasGradient, draw: () => void): void => {
    pen.fillStyle = color;
    pen.beginPath();
    draw();
    pen.fill();
  };
  const sky = pen.createLinearGradient(0, 0, 0, HEIGHT);
  sky.addColorStop(0, '#3d7dd8');
  sky.addColorStop(0.6, '#f7c98b');
  fill(sky, () => pen.rect(0, 0, WIDTH, HEIGHT));
  const sunX = 150 + (taken.getSeconds() / 60) * (WIDTH - 300);
  fill('#fff3d1', () => pen.arc(sunX, 620, 90, 0, 2 * Math.PI));
  const hill = (color: string, top: number, wave: number): void =>
    fill(color, () => {
      pen.moveTo(0, HEIGHT);
      for (let x = 0; x <= WIDTH; x += 20) pen.lineTo(x, top + 90 * Math.sin(x / wave));
      pen.lineTo(WIDTH, HEIGHT);
    });
  hill('#5d8f87', 980, 230);
  hill('#3c6b66', 1140, 170);
  hill('#234a47', 1320, 300);
  pen.fillStyle = '#fff';
  pen.font = '600 64px system-ui';
  pen.textAlign = 'center';
  pen.fillText(taken.toLocaleTimeString(), WIDTH / 2, HEIGHT - 70);
}
