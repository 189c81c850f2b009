import type { Nuvra } from '../core/Nuvra';
import { timestampedLog } from '../foundation/log';
import {
  capitalizeGroup,
  GROUP_KINDS,
  type GroupKind,
  generateServerId,
  groupKind,
  RESERVED_ID_FOR_KIND,
} from '../foundation/uriRules';
import { noteOwnWrite } from './memberNotes';
import type { WriteOutcome } from './serverWrites';

export const kindForName = (name: string): GroupKind | null =>
  GROUP_KINDS.find((kind) => kind === name.trim().toLowerCase()) ?? null;

/** There is one group of each kind for all devices: it has an id of its own, and is not made twice. */
export async function createGroup(
  root: Nuvra,
  groupName: string,
  members: readonly { id: string }[],
  purpose: string,
): Promise<WriteOutcome> {
  const book = root._serverBook();
  if (!book) return 'failed';
  const name = capitalizeGroup(groupName);
  const kind = kindForName(name);
  const id = kind ? RESERVED_ID_FOR_KIND[kind] : generateServerId();
  if (kind) {
    const existing = book.groups.find((group) => groupKind(group) === kind || group.id === id);
    const why = existing
      ? `already on the server as id=${existing.id} name="${capitalizeGroup(existing.name)}"`
      : 'no genuine server snapshot yet';
    if (existing || !root._abServerFetched) {
      timestampedLog(`[ab] [heal] SKIP create "${name}" kind="${kind}" -- ${why} (${purpose})`);
      return existing ? 'refused' : 'held back';
    }
  }
  const group = { id, name, attributes: kind ? { kind } : {}, contacts: members };
  const isUsers = purpose === 'replicate';
  const outcome = await root._abWrite(
    isUsers ? null : 'create-group',
    `addGroup ${name} (${purpose})`,
    (done) => book.addGroup(group, done),
    isUsers ? { kind: 'group', id } : null,
  );
  if (outcome === 'done') await noteOwnWrite(root, group, { joining: members });
  return outcome;
}
