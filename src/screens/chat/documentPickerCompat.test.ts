import { expect, test, vi } from 'vitest';
import { memoryPhone, startRun } from '../../../test/memoryPhone';
import { usePhone } from '../../platform/phone';
import { fileNameFor, isCancel, pick } from './documentPickerCompat';

test.each([
  [{ name: 'Plan A.pdf', uri: 'content://1' }, 'Plan A.pdf'],
  [{ uri: 'content://media/Plan%20A.pdf?v=2' }, 'Plan A.pdf'],
  [{ uri: 'content://media/100%.pdf' }, '100%.pdf'],
  [{ uri: 'content://media/' }, 'document'],
  [{ uri: 'content://media/..%2F..%2Fnuvra.db' }, 'nuvra.db'],
  [{ name: '../..', uri: 'content://1' }, 'document'],
])('%o is copied as %s', (document, name) => expect(fileNameFor(document)).toBe(name));

test('each picked document has a copy of its own, or says why not', async () => {
  const phone = memoryPhone('alice');
  const run = startRun(phone);
  const { pickers } = run.phone;
  let picked = 0;
  const keepLocalCopy = vi.fn(async (files: Parameters<typeof pickers.keepLocalCopy>[0]) =>
    picked++ === 0 ? Promise.reject(new Error('No room left')) : pickers.keepLocalCopy(files),
  );
  usePhone({ ...run.phone, pickers: { ...pickers, keepLocalCopy } });

  const picking = pick({ allowMultiSelection: true });
  const given = ['a.txt', 'b.txt'].map((name) => ({ name, type: 'text/plain', content: new Uint8Array(3) }));
  phone.controls.answer(await phone.controls.whenAsked('documents'), given);
  const [first, second] = await picking;
  expect(first).toMatchObject({ name: 'a.txt', fileCopyUri: null, copyError: 'No room left' });
  expect(second).toMatchObject({ name: 'b.txt', copyError: null });
  expect(await run.phone.files.stat(second!.fileCopyUri!)).toMatchObject({ size: 3 });

  const cancelled = pick();
  phone.controls.answer(await phone.controls.whenAsked('documents'), null);
  expect(isCancel(await cancelled.catch((error: Error) => error))).toBe(true);
  run.end();
});
