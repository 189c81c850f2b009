export type * from './controls/ServerControls';
export type { LocalServer, ServerOptions } from './LocalServer';
export { startServer } from './startServer';
export { SUPPORT_ADDRESS } from './keys/publicKeys';
