import type { PhoneBody } from '../../phone/PhoneBody';
import { openDatabase } from '../../src/foundation/database';
import { createTables } from '../../src/foundation/schema';
import { usePhone } from '../../src/platform/phone';
import { startRun } from '../memoryPhone';
import { addressOf, keysOf, type Name, PASSWORD } from './people';

/** What the app leaves on a phone when it is closed with somebody signed in, with their keys. */
export async function leaveSignedIn(body: PhoneBody, name: Name): Promise<void> {
  const { end, phone } = startRun(body);
  usePhone(phone);
  const database = await openDatabase('nuvra.db');
  await createTables(database);
  const keys = keysOf(name);
  await database.execute(
    `insert into accounts (account, password, server, active, last_active_timestamp, public_key, private_key)
      values (?, ?, ?, 1, ?, ?, ?)`,
    [
      addressOf(name),
      await phone.secrets.protect(PASSWORD),
      addressOf(name).split('@')[1]!,
      JSON.stringify(new Date()),
      keys.public,
      keys.private,
    ],
  );
  await database.close();
  end();
}
