import { spectrumRecorder } from '../../../core/ui/audio/spectrumRecorder';
import {
  type AvailableMicrophone,
  inputDeviceIconsMap,
  type Microphone,
  pickActiveInputFromList,
} from '../../../foundation/audioDeviceNames';
import { phone } from '../../../platform/phone';

/** A microphone that the user can choose. */
export interface RecordInput extends Microphone {
  id: string;
}

const builtIn: RecordInput = {
  type: 'BUILTIN_MIC',
  name: 'Built-in microphone',
  id: 'builtin',
  icon: 'microphone',
};

/** Some headsets never answer. */
const ROUTE_MS = 4000;

const spectrum = { fLow: 1000, fHigh: 16_000, ticks: [1, 2, 4, 8, 12, 16] };

const noted = (what: string) => (error: unknown) =>
  console.log(`[recorder] ${what}:`, error instanceof Error ? error.message : error);

export async function listInputs(): Promise<readonly RecordInput[]> {
  const listed = await phone.modules.AudioRouteModule?.getRecordingInputDevices?.().catch(noted('inputs not listed'));
  if (!Array.isArray(listed) || listed.length === 0) return [builtIn];
  return listed.map((input) => ({
    id: input.id,
    type: input.type,
    name: pickActiveInputFromList([input as AvailableMicrophone]).name,
    icon: inputDeviceIconsMap[input.type] ?? 'microphone',
  }));
}

/** A headset rather than the phone itself. */
export function preferredInput(inputs: readonly RecordInput[]): RecordInput {
  const { type } = pickActiveInputFromList(inputs);
  return inputs.find((input) => input.type === type) ?? inputs[0] ?? builtIn;
}

/** Null when the phone has not said, in time, that it uses another input than the chosen one. */
async function useInput({ id, type }: RecordInput): Promise<Microphone | null> {
  const choosing = phone.modules.AudioRouteModule?.setRecordingInputDevice?.({ type, id });
  if (!choosing) return null;
  const late = new Promise<null>((given) =>
    phone.timers.after(ROUTE_MS, () => {
      given(null);
    }),
  );
  const answer = await Promise.race([choosing.catch(noted('the input was not chosen')), late]);
  if (!answer?.engaged) return null;
  return pickActiveInputFromList([answer]);
}

/**
 * Opens the microphone; answers the one that it uses, or null when nobody wants it any more: a call may have come, or
 * another chat been opened, while the phone got ready.
 */
export async function startMemo(path: string, input: RecordInput, isWanted: () => boolean): Promise<Microphone | null> {
  await phone.modules.AudioRouteModule?.prepareForRecording?.().catch(noted('the sound session is not ready'));
  const engaged = isWanted() ? await useInput(input) : null;
  try {
    if (isWanted()) await spectrumRecorder.startMic(spectrum).catch(noted('no spectrum'));
    if (isWanted()) {
      await phone.recorder.record(path);
      if (isWanted()) {
        spectrumRecorder.markStart();
        return engaged ?? input;
      }
      await phone.recorder.stopRecording();
    }
  } catch (error) {
    await abandonStart();
    if (isWanted()) throw error;
    return null;
  }
  await abandonStart();
  return null;
}

async function abandonStart(): Promise<void> {
  await spectrumRecorder.stop().catch(noted('the spectrum did not end'));
  await giveBackInput();
}

/** The phone's sound goes as it went before. */
export async function giveBackInput(): Promise<void> {
  const { AudioRouteModule } = phone.modules;
  await AudioRouteModule?.restoreAfterRecording?.().catch(noted('the sound session was not given back'));
  await AudioRouteModule?.restoreAfterBluetoothInputRecording?.().catch(noted('the input was not given back'));
}
