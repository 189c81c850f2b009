import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import { canonicalPeerUri, isSamePeer } from './peerAddresses';

interface Exchanged {
  id: string;
  /** With whom. */
  peer: string;
}

/** No id from outside has a control character, so that nobody can take these ones, too. */
const markOf = (peer: string): string => `\x1f${canonicalPeerUri(peer).toLowerCase()}`;

/** The id by which the other side and the server know a message. */
export function idThere(id: string, peer: string): string {
  const mark = markOf(peer);
  return mark.length > 1 && id.length > mark.length && id.endsWith(mark)
    ? idThere(id.slice(0, -mark.length), peer)
    : id;
}

/**
 * Senders choose ids, and know those of all that is said in their rooms. Nobody keeps a message out by using its id first:
 * what comes second, in another conversation, gets one of its own on this phone, always the same.
 */
export const takenIds = operations({
  async _idHere(id: string, peer: string): Promise<string> {
    return (await this._idsHere([{ id, peer }]))[0]!;
  },

  /** For messages that come together, in their order. */
  async _idsHere(messages: readonly Exchanged[]): Promise<string[]> {
    const holders = await loadHolders(this, messages);
    const second = new Set<Exchanged>();
    for (const message of messages) {
      const { id, peer } = message;
      const [holder, marked] = [holders.get(id), holders.get(id + markOf(peer))];
      const isTaken = holder && peer && !isWith(this, holder, peer);
      if (isTaken || (marked && isWith(this, marked, peer))) second.add(message);
      else holders.set(id, peer);
    }
    if (second.size === 0) return messages.map(({ id }) => id);
    const marked = await this._idsHere(Array.from(second, ({ id, peer }) => ({ id: id + markOf(peer), peer })));
    return messages.map((message) => (second.has(message) ? marked.shift()! : message.id));
  },
});

/** With whom the stored messages of these ids were exchanged. */
async function loadHolders(root: Nuvra, messages: readonly Exchanged[]): Promise<Map<string, string>> {
  const { accountId: account } = root.state;
  const found = await root.ExecuteQuery(
    `select msg_id, iif(from_uri = ?1 collate nocase, to_uri, from_uri) as peer from messages
     where account = ?2 and msg_id in (select value from json_each(?3))`,
    [canonicalPeerUri(account), account, JSON.stringify(messages.flatMap(({ id, peer }) => [id, id + markOf(peer)]))],
  );
  return new Map(rowsOf(found).map(({ msg_id, peer }) => [String(msg_id), String(peer ?? '')]));
}

/** What the user's devices send to each other may stand with somebody else by now, as recordings of calls do. */
function isWith(root: Nuvra, holder: string, peer: string): boolean {
  if (holder === peer || [holder, peer].some((one) => isSamePeer(one, root.state.accountId))) return true;
  const key = root._peerKey(holder);
  return [peer, ...root._addressesOf(peer)].some((address) => root._peerKey(address) === key);
}
