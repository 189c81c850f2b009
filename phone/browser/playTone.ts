import type { Ground } from '../Ground';
import type { CallTone } from '../PhoneView';
import { renderTones } from '../run/browserSounds';
import { bundledSounds } from '../run/bundledSounds';

/** The sound, and the seconds from one beginning to the next. */
const tones: Record<CallTone, [sound: string, period: number]> = {
  ringtone: ['ringtone.wav', 3],
  ringback: ['ringback.wav', 4],
  busy: ['busytone.wav', 1],
};

let speaker: AudioContext | undefined;

export const playTone: Ground['playTone'] = (tone) => {
  speaker ??= new AudioContext();
  void speaker.resume(); // a browser keeps a page silent until somebody has touched it
  const [name, period] = tones[tone];
  const playing = new AudioBufferSourceNode(speaker, { loop: true, loopEnd: period });
  let isWanted = true;
  void renderTones(bundledSounds[name]!, period).then((sound) => {
    if (!isWanted) return;
    playing.buffer = sound;
    playing.connect(speaker!.destination);
    playing.start();
  });
  return () => {
    if (isWanted && playing.buffer) playing.stop();
    isWanted = false;
  };
};
