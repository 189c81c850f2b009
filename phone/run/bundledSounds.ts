/** A tone of one or more voices; with `to`, each glides there. Times in seconds, frequencies in hertz. */
export interface Tone {
  at: number;
  lasts: number;
  voices: number[];
  to?: number[];
}

/** The sounds that come with the app, by the names that it loads them by. */
export const bundledSounds: Record<string, Tone[]> = {
  'beluga_in.wav': [
    { at: 0, lasts: 0.09, voices: [880], to: [1320] },
    { at: 0.1, lasts: 0.14, voices: [1320], to: [1180] },
  ],
  'beluga_out.wav': [{ at: 0, lasts: 0.12, voices: [1320], to: [990] }],
  'hangup_tone.wav': [
    { at: 0, lasts: 0.16, voices: [480] },
    { at: 0.24, lasts: 0.16, voices: [480] },
    { at: 0.48, lasts: 0.16, voices: [480] },
  ],
  'ringtone.wav': [0, 0.4, 0.8].flatMap((at) => [
    { at, lasts: 0.18, voices: [659, 988] },
    { at: at + 0.2, lasts: 0.18, voices: [784, 1175] },
  ]),
  'ringback.wav': [{ at: 0, lasts: 1, voices: [425] }],
  'busytone.wav': [{ at: 0, lasts: 0.5, voices: [425] }],
};

export const lengthOf = (tones: Tone[]): number => Math.max(...tones.map(({ at, lasts }) => at + lasts));

const rows = [697, 770, 852, 941];
const columns = [1209, 1336, 1477];

/** The two frequencies of a telephone key: its row and its column. */
export function keyVoices(key: string): number[] | null {
  const place = ['1', '2', '3', '4', '5', '6', '7', '8', '9', 'star', '0', 'pound'].indexOf(key);
  return place < 0 ? null : [rows[Math.floor(place / 3)]!, columns[place % 3]!];
}
