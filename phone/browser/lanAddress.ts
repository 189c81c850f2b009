export const LAN_ADDRESS = '/helper/address';

/** This computer's, which the browser doesn't tell. */
export async function lanAddress(): Promise<string> {
  const answer = await fetch(LAN_ADDRESS).catch(() => null);
  const address = answer?.ok ? await answer.text() : '';
  return /^[\d.]+$/.test(address) ? address : '127.0.0.1';
}
