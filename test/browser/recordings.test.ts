import { expect, test } from 'vitest';
import { android, button, iPhone, press, received, talk } from './calling';
import { openPhone, type PhoneInBrowser } from './openPhone';
import { openTown } from './openTown';

/** What a player makes of the recordings that a phone keeps. */
const recordingsOn = ({ inApp }: PhoneInBrowser): Promise<{ plays: boolean; isHeard: boolean }[]> =>
  inApp(async ({ files }) => {
    const found: { plays: boolean; isHeard: boolean }[] = [];
    async function look(folder: string): Promise<void> {
      for (const { isFile, name, path } of await files.list(folder)) {
        if (!isFile) await look(path);
        else if (name.startsWith('nuvra-call-recording-')) {
          const bytes = new Uint8Array(await files.readBytes(path));
          const sound = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(bytes.buffer);
          found.push({
            plays: sound.duration > 0,
            isHeard: sound.getChannelData(0).some((sample) => Math.abs(sample) > 0.01),
          });
        }
      }
    }
    await look(files.documents);
    return found;
  });

test('both sides record their call until it ends, each in the form of its phone', async () => {
  const town = await openTown();
  const [alice, bob] = [await android(town, 'alice'), await iPhone(town, 'bob')];
  await talk(alice, bob);
  for (const phone of [alice, bob]) {
    await press(phone, 'Record call');
    await press(phone, 'I agree and enable automatic call recording');
    await button(phone, 'Recording').waitFor();
  }
  // The test's microphones beep twice a second.
  for (const phone of [alice, bob]) {
    const { seconds } = await received(phone);
    await expect.poll(async () => (await received(phone)).seconds).toBeGreaterThan(seconds + 1);
  }
  await press(alice, 'Hangup');
  for (const phone of [alice, bob])
    await expect.poll(() => recordingsOn(phone)).toEqual([{ plays: true, isHeard: true }]);
});

test('a recording keeps its last seconds, also when the page stands still as it stops', async () => {
  const { inApp } = await openPhone('alice');
  const lengths = await inApp(async ({ callRecorder, files }) => {
    const path = `${files.documents}/call.ogg`;
    await callRecorder!.start(-1, null, -1, null, path);
    await new Promise((later) => setTimeout(later, 500));
    for (const since = performance.now(); performance.now() - since < 3000; );
    const { durationMs } = (await callRecorder!.stop()) as { durationMs: number };
    const file = new Uint8Array(await files.readBytes(path));
    const sound = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(file.buffer);
    return { heard: durationMs / 1000, kept: sound.duration };
  });
  expect(lengths.kept).toBeGreaterThan(lengths.heard - 0.5);
});
