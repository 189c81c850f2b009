export { createConnection } from './createConnection';
export { Identity } from './Identity';
export { NoAnswer } from './Link';
export { Message } from './Message';
export { SharedFile } from './SharedFile';
export { utils } from './utils';
