import type { Files } from '../../src/platform/files';
import type { Sounds } from '../../src/platform/sounds';
import { bundledSounds, keyVoices, lengthOf, type Tone } from './bundledSounds';

const SAMPLE_RATE = 44100;
const LOUDNESS = 0.2;
/** Without it, every tone begins and ends with a click. */
const FADE_S = 0.01;

function playTone(context: BaseAudioContext, { at, lasts, voices, to = voices }: Tone): OscillatorNode[] {
  const gain = context.createGain();
  gain.connect(context.destination);
  gain.gain.setValueAtTime(0, at);
  gain.gain.linearRampToValueAtTime(LOUDNESS / voices.length, at + FADE_S);
  gain.gain.setValueAtTime(LOUDNESS / voices.length, at + lasts - FADE_S);
  gain.gain.linearRampToValueAtTime(0, at + lasts);
  return voices.map((from, voice) => {
    const oscillator = context.createOscillator();
    oscillator.frequency.setValueAtTime(from, at);
    oscillator.frequency.exponentialRampToValueAtTime(to[voice]!, at + lasts);
    oscillator.connect(gain);
    oscillator.start(at);
    oscillator.stop(at + lasts);
    return oscillator;
  });
}

/** With silence at the end, where it lasts longer than its tones. */
export function renderTones(tones: Tone[], seconds = lengthOf(tones)): Promise<AudioBuffer> {
  const context = new OfflineAudioContext(1, Math.ceil(seconds * SAMPLE_RATE), SAMPLE_RATE);
  for (const tone of tones) playTone(context, tone);
  return context.startRendering();
}

export function browserSounds(files: Files): Pick<Sounds, 'load' | 'playKeyTone' | 'stopKeyTone'> {
  let context: AudioContext | undefined;
  let keyTone: OscillatorNode[] = [];
  /** Made for the first sound, and woken for each: a browser keeps a page silent until somebody has touched it. */
  function speaker(): AudioContext {
    context ??= new AudioContext();
    if (context.state === 'suspended') void context.resume();
    return context;
  }
  const stopKeyTone = (): void => {
    for (const voice of keyTone) voice.stop();
    keyTone = [];
  };

  return {
    async load(name) {
      const tones = Object.hasOwn(bundledSounds, name) ? bundledSounds[name] : undefined;
      const sound = tones
        ? await renderTones(tones)
        : await speaker().decodeAudioData((await files.readBytes(name)).slice().buffer as ArrayBuffer);
      let playing: AudioBufferSourceNode | undefined;
      const stop = (): void => playing?.stop();
      return {
        play() {
          stop();
          playing = new AudioBufferSourceNode(speaker(), { buffer: sound });
          playing.connect(speaker().destination);
          playing.start();
        },
        stop,
        duration: () => sound.duration,
        release: stop,
      };
    },
    playKeyTone(key, ms) {
      stopKeyTone();
      const voices = keyVoices(key);
      if (voices) keyTone = playTone(speaker(), { at: speaker().currentTime, lasts: ms / 1000, voices });
    },
    stopKeyTone,
  };
}
