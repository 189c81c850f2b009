import { type Endpoint, json, readText } from '../http/visit';
import type { Store } from '../store/Store';
import type { Accounts } from './Accounts';

/** What every address rule of the app takes for a user name. */
const userName = /^\w+([.-]\w+)*$/;

/** At the own domain a number proves who somebody is: only the telephone network may bring one. */
const telephoneNumber = /^0[\d_-]+$/;

/** The form of new users. Its refusals are answers too, so the status says nothing. */
export const enrolling =
  (accounts: Accounts, store: Store): Endpoint =>
  async ({ request, query }) => {
    const form = new URLSearchParams(await readText(request));
    const name = (form.get('username') ?? '').toLowerCase();
    const password = form.get('password');
    const address = `${name}@${query.get('domain')}`;
    if (!accounts.hasDomain(address)) return json({ error_message: 'This server does not know the domain' });
    if (!userName.test(name)) {
      return json({ error_message: 'A user name has letters and digits, with single dots or hyphens between them' });
    }
    if (telephoneNumber.test(name)) return json({ error_message: 'A telephone number is no user name' });
    if (!password) return json({ error_message: 'A password is missing' });

    return store.atomically(() => {
      if (!accounts.create(address, password)) return json({ error: 'user_exists' });
      accounts.change(address, 'display_name', form.get('display_name') ?? '');
      accounts.change(address, 'email', form.get('email') ?? '');
      return json({ success: true, sip_address: address });
    });
  };
