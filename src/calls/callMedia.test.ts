import { expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { offlineAccount } from '../../test/offlineAccount';
import type { Contact } from '../contacts/contact';
import type { Nuvra } from '../core/Nuvra';

const contact = (uri: string, more: Partial<Contact> = {}): Contact =>
  ({ uri, uris: [], tags: [], ...more }) as Contact;

/** The codecs that the next call would offer first. */
async function codecs(): Promise<(string | null)[]> {
  const { utils } = await import('../nuvrartc');
  return [utils.getPreferredVideoCodec(), utils.getPreferredAudioCodec()];
}

async function withContacts(...allContacts: Contact[]): Promise<{ nuvra: Nuvra }> {
  const { nuvra } = await offlineAccount();
  await nuvra._applyAccountSettings('alice@alpha.test');
  await changeState(nuvra, { allContacts });
  return { nuvra };
}

test("a call begins as its contact wants it, and the account's own choice returns after it", async () => {
  const { nuvra } = await withContacts(
    contact('bob@alpha.test', {
      uris: ['robert@alpha.test'],
      localProperties: { encryptionMode: 'zrtp_mandatory', preferredVideoCodec: 'VP9' },
    }),
    contact('echo@alpha.test', { tags: ['test'], localProperties: { encryptionMode: 'sdes' } }),
    contact('carol@alpha.test'),
  );
  nuvra._applyContactCodecs('Bob@alpha.test');
  expect(await codecs()).toEqual(['VP9', 'opus']);
  nuvra._restoreAccountVideoCodec();
  expect(await codecs()).toEqual(['H264', 'opus']);

  expect(
    ['bob', 'robert', 'echo', 'carol', 'nobody'].map((peer) => nuvra._encryptionModeWith(`${peer}@alpha.test`)),
  ).toEqual(['zrtp_mandatory', 'zrtp_mandatory', 'zrtp_optional', 'sdes', 'sdes']);
});

test('a conference has a codec that everybody knows', async () => {
  const { nuvra } = await withContacts();
  nuvra._applyConferenceVideoCodec();
  expect(await codecs()).toEqual(['VP8', 'opus']);
});

test('encryption brings a video codec that can be encrypted, and a profile that nobody knows is the smallest', async () => {
  const { nuvra } = await withContacts();
  await nuvra.setAccountSetting('rtp.encryptionMode', 'zrtp_optional');
  await expect.poll(codecs).toEqual(['VP9', 'opus']);
  expect(nuvra._encryptionModeWith('nobody@alpha.test')).toBe('zrtp_optional');

  const cap = vi.spyOn(nuvra, 'setVideoMaxBitrateKbps');
  await nuvra.setAccountSetting('device.videoProfile', '1080p');
  await nuvra.setAccountSetting('device.videoProfile', 'toString');
  expect(cap.mock.calls).toEqual([[3000], [800]]);
});
