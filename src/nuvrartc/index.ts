export { createConnection } from './createConnection';
export { Identity } from './Identity';
export { isFinal, NoAnswer } from './Link';
export { Message, parsedOrText } from './Message';
export { SharedFile } from './SharedFile';
export { utils } from './utils';
