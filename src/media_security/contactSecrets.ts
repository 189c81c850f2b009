import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import type { SaveReason } from '../contacts/saveReasons';
import { hexOfLength } from '../foundation/hexadecimal';
import { timestampedLog } from '../foundation/log';
import type { ZrtpContactRecord } from './contactRecord';

/** What two people's phones remember of each other between calls. It stays on this phone, with the contact. */
export const contactSecrets = operations({
  async _persistZrtpRs1(
    address: string,
    deviceId: string | null,
    secret: string,
    continuity: string | null,
  ): Promise<void> {
    const rs1_hex = hexOfLength(secret, 64);
    if (!address || !rs1_hex) return;
    const now = Date.now();
    const isSaved = await changeRecord(this, address, 'zrtpRs1', (record = {}) =>
      deviceId
        ? { ...record, devices: { ...record.devices, [deviceId]: { rs1_hex, rotatedAt: now } } }
        : { ...record, rs1_hex, rs1RotatedAt: now },
    );
    if (isSaved)
      timestampedLog('[zrtp] rs1 persisted for', address, `device=${deviceId ?? '<none>'} continuity=${continuity}`);
  },

  async _clearZrtpRs1(address: string, deviceId: string | null): Promise<void> {
    if (!address || !this.lookupContact(address)?.localProperties?.zrtp) return;
    const isSaved = await changeRecord(this, address, 'zrtpRs1Clear', (record) => {
      if (deviceId && record?.devices && Object.hasOwn(record.devices, deviceId)) {
        const { [deviceId]: _, ...devices } = record.devices;
        return { ...record, devices };
      }
      const { rs1_hex: _secret, rs1RotatedAt: _time, ...others } = record ?? {};
      return others;
    });
    if (isSaved) timestampedLog('[zrtp] rs1 cleared for', address, `device=${deviceId ?? '<legacy slot>'}`);
  },

  /** The next call begins as if there had been none before. */
  async resetContactZrtp(address: string): Promise<void> {
    if (!address || !(await changeRecord(this, address, 'zrtpReset', () => undefined))) return;
    timestampedLog('[zrtp] reset Nuvra-ZRTP verification for', address, '— next call will start in first-time');
  },

  /**
   * Both people have read the same signs to each other. That says whose the contact's key is only if the other side has
   * signed with it in this call, or in one that was confirmed earlier: the server hands out the keys.
   */
  async markZrtpVerified(
    address: string,
    lastSas: string,
    lastEmojis: string,
    provenKey: string | null,
  ): Promise<void> {
    const present = this.lookupContact(address)?.publicKey || null; // as it was when they read the signs
    const confirmed = { lastSas, lastEmojis, verifiedAt: Date.now() };
    const isSaved = await changeRecord(this, address, 'zrtpVerified', (record) => ({
      ...record,
      ...confirmed,
      publicKey: [provenKey, record?.publicKey].includes(present) ? present : null,
    }));
    if (isSaved) timestampedLog('[zrtp] user confirmed identity for', address, `sas=${lastSas} ${lastEmojis}`);
  },
});

type Change = (record: ZrtpContactRecord | undefined) => ZrtpContactRecord | undefined;

/** Answers whether it is stored. */
async function changeRecord(root: Nuvra, address: string, reason: SaveReason, change: Change): Promise<boolean> {
  const id = root.lookupContact(address)?.id;
  if (!id) {
    timestampedLog('[zrtp]', reason, 'no contact for', address);
    return false;
  }
  const isStored = await root.changeContact(
    id,
    ({ localProperties: { zrtp: before, ...others } = {} }) => {
      const zrtp = change(before);
      return { localProperties: { ...others, ...(zrtp && { zrtp }) } };
    },
    reason,
  );
  // The lock goes by what the running call holds.
  const contact = root.lookupContact(address);
  if (contact && root.state.callContact?.uri === contact.uri) root.setState({ callContact: contact });
  return isStored;
}
