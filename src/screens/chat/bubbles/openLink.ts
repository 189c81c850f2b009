import { phone } from '../../../platform/phone';

/** What they "open" would run with the rights of whoever opens it. */
const scriptCapable = /^(?:javascript|vbscript|data|blob):/i;

/** Hands a link from a message to the phone. */
export function openLink(address: string): void {
  if (scriptCapable.test(address.trim())) return console.log('Not opened:', address);
  phone.app.open(address).catch((error: Error) => console.log('Nothing opens', address, error.message));
}
