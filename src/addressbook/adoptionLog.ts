import type { Contact } from '../contacts/contact';
import { timestampedLog } from '../foundation/log';

/** What a card has taken over from the server, line by line. */
export function logAdoption(address: string, before: Contact, after: Contact, serverName: string): void {
  if (after.name !== before.name && after.name !== serverName)
    timestampedLog(
      `[ab] [name] "${before.name}" -> "${after.name}" for ${before.uri} (the name was only an echo of the number; canonical form${serverName ? `, server has "${serverName}"` : ''})`,
    );
  const lines = changes(before, after);
  if (lines.length === 0)
    return timestampedLog(`[ab] [get] attr-adopt ← server for ${address} | localProperties normalized`);
  timestampedLog(`[ab] [get] attr-adopt ← server for ${address}:`);
  for (const line of lines) timestampedLog(`[ab] [get]     ${line}`);
}

function changes(before: Contact, after: Contact): string[] {
  const fields = [
    ['name', before.name, after.name],
    ['org', before.organization, after.organization],
    ['email', before.email, after.email],
  ] as const;
  const lines = fields.flatMap(([field, old, now]) => (old === now ? [] : `${field} "${old}"→"${now}"`));
  const added = after.tags.filter((tag) => !before.tags.includes(tag));
  const removed = before.tags.filter((tag) => !after.tags.includes(tag));
  if (added.length > 0) lines.push(`+tags ${JSON.stringify(added)}`);
  if (removed.length > 0) lines.push(`-tags ${JSON.stringify(removed)}`);
  const [had, has] = [before, after].map(({ localProperties }) => Boolean(localProperties?.caregiver));
  if (had !== has) lines.push(`caregiver ${had}→${has}`);
  if (before.uris !== after.uris) lines.push(`uris →[${after.uris.join(', ')}]`);
  return lines;
}
