import { expect, test } from 'vitest';
import { text } from '../../../../test/chatOnPhone';
import type { TransferProgress } from '../../../transfer/state';
import { transferView } from './transferView';

const fromBob = text(1);
const toBob = text(2);
const leaving = text(2, { pending: true });

test.each<[string, typeof fromBob, TransferProgress | undefined, string | null]>([
  ['nothing moves', fromBob, undefined, null],
  ['it comes', fromBob, { stage: 'download', progress: 40 }, 'Downloading... 40%'],
  ['it has come', fromBob, { stage: 'download', progress: 100 }, null],
  ['its first bytes are awaited', leaving, { stage: 'upload', progress: 0 }, 'Uploading... …'],
  ['it is made smaller', leaving, { stage: 'compress', progress: 12.6 }, 'Compressing... 13%'],
  ['it has left already', toBob, { stage: 'upload', progress: 99 }, null],
  ["it comes from the user's other device", toBob, { stage: 'decrypt', progress: 5 }, 'Decrypting... 5%'],
])('while %s, the bubble of a file says so', (_, message, transfer, said) => {
  const view = transferView(message, transfer);
  expect(view && `${view.stage} ${view.text}`).toBe(said);
});
