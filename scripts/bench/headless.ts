import { memoryGround } from '../../phone/memory/memoryGround';
import type { RunSql } from '../../phone/storage/sqliteEngine';
import { accountRow } from '../../src/accounts/accountRow';
import { deletion } from '../../src/accounts/deletion/deletion';
import { databaseOperations } from '../../src/core/database';
import { fieldsOfAccount, fieldsOfPhone } from '../../src/core/fields';
import type { Nuvra } from '../../src/core/Nuvra';
import { runtime } from '../../src/core/runtime';
import { type AppState, firstState } from '../../src/core/state';
import { addOperations, bindMethods, type Groups } from '../../src/foundation/assemble';
import { Belongings } from '../../src/foundation/belongings';
import { usePhone } from '../../src/platform/phone';
import { memoryPhone, startRun } from '../../test/memoryPhone';

type Update = Partial<AppState> | ((state: AppState) => Partial<AppState> | null);

/** The root's operations on a phone in memory, without its screens. What no group defines answers nothing. */
export async function openHeadless(groups: Groups, runSql?: RunSql): Promise<Nuvra> {
  const ground = memoryGround();
  usePhone(startRun(memoryPhone('bench', {}, runSql ? { ...ground, runSql } : ground)).phone);
  class Root {
    state = firstState({}, false);
    callKeeper = null;
    app = { nuvra: this, owned: new Belongings() };
    constructor() {
      Object.assign(this, fieldsOfPhone(), fieldsOfAccount());
    }
    setState(update: Update, applied?: () => void): void {
      const before = this.state;
      this.state = { ...before, ...(typeof update === 'function' ? update(before) : update) };
      if (before.allContacts !== this.state.allContacts) (this as unknown as Nuvra).buildContactIndex();
      applied?.();
    }
  }
  // Every save asks whether its account is still there.
  addOperations(Root, [...databaseOperations, runtime, accountRow, deletion, ...groups]);
  const nothing = new Proxy({}, { get: (_, name) => (name === 'then' ? undefined : () => undefined) }); // no promise
  Object.setPrototypeOf(Root.prototype, nothing);
  const root = new Root() as unknown as Nuvra;
  bindMethods(root, Object);
  root._session = new Belongings(); // somebody is signed in, or nothing would be shown
  await root.initSQL();
  return root;
}
