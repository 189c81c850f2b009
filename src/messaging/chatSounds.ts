import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import type { Sound } from '../platform/sounds';

const SAME_SOUND_AGAIN_MS = 10_000;
const players = new Map<string, Promise<Sound>>();

async function playFromTheStart(name: string): Promise<void> {
  const player = players.get(name) ?? phone.sounds.load(name);
  players.set(name, player);
  try {
    const sound = await player;
    sound.stop();
    sound.play();
  } catch (error) {
    players.delete(name);
    timestampedLog(`[app] cannot play ${name}:`, (error as Error).message);
  }
}

export const chatSounds = operations({
  /** "incoming" when a message arrives in the open chat, "outgoing" when the peer has read one. */
  playMessageSound(direction: 'incoming' | 'outgoing' = 'incoming'): void {
    const { accountSetting, appState } = this.state;
    if (accountSetting['device']?.['chatSounds'] === false || accountSetting['privacy']?.['dnd']) return;
    if (appState === 'background') return;
    const started = direction === 'incoming' ? 'incoming_sound_ts' : 'outgoing_sound_ts';
    const now = Date.now();
    const last = this[started];
    if (last !== null && now - last < SAME_SOUND_AGAIN_MS) return;
    this[started] = now;
    this.playBundledSound(direction === 'incoming' ? 'beluga_in.wav' : 'beluga_out.wav');
  },

  /** Begins again when it is playing. */
  playBundledSound(name: string): void {
    void playFromTheStart(name);
  },
});
