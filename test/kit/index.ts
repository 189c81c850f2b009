/**
 * Scenarios with real parts: the app on phones in memory, and the local server with its people.
 *
 *     const town = await openTown();
 *     const alice = await town.signIn('alice');
 *     const tablet = await town.signIn('alice', { phone: 'tablet' });
 *     alice.loseNetwork();
 *     await town.server.controls.injectMessage({ ... });
 *     await expect.poll(() => alice.nuvra.state.registrationState).toBe('failed');
 *
 * Everybody has a key pair, on the server and on each phone, so nobody waits for one to be made. All of it goes when the
 * test ends.
 */
export { openTown, type Town, type TownOptions } from './openTown';
export { Handset } from './Handset';
export { addressOf, type Name, PASSWORD } from './people';
export { befriend, say, written } from './talking';
