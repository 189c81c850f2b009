import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import type { SaveReason } from '../contacts/saveReasons';
import { timestampedLog } from '../foundation/log';
import type { ZrtpContactRecord } from './contactRecord';
import { hexOfLength } from './hexadecimal';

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

  /** Both people have read the same signs to each other. */
  async markZrtpVerified(address: string, lastSas: string, lastEmojis: string): Promise<void> {
    const publicKey = this.lookupContact(address)?.publicKey || null;
    const confirmed = { lastSas, lastEmojis, verifiedAt: Date.now(), publicKey };
    if (await changeRecord(this, address, 'zrtpVerified', (record) => ({ ...record, ...confirmed })))
      timestampedLog('[zrtp] user confirmed identity for', address, `sas=${lastSas} ${lastEmojis}`);
  },
});

type Change = (record: ZrtpContactRecord | undefined) => ZrtpContactRecord | undefined;

/** The running call may hold another record of the same contact: both get the same. Answers whether it is stored. */
async function changeRecord(root: Nuvra, address: string, reason: SaveReason, change: Change): Promise<boolean> {
  const contact = root.lookupContact(address);
  if (!contact) {
    timestampedLog('[zrtp]', reason, 'no contact for', address);
    return false;
  }
  const { zrtp: before, ...others } = contact.localProperties ?? {};
  const zrtp = change(before);
  contact.localProperties = { ...others, ...(zrtp && { zrtp }) };
  if (root.state.callContact?.uri === contact.uri) root.setState({ callContact: contact });
  root.forceUpdate(); // the same object, and new in it what the lock goes by
  return root.saveNuvraContact(contact.uri, contact, reason);
}
