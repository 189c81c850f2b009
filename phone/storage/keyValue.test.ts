import { expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';

test('pairs outlive the app, one by one and in order', async () => {
  const body = memoryPhone('alice');
  const killed = startRun(body);
  const { set, removeMany } = killed.phone.keyValue;
  await Promise.all(['b', 'a', "it's", 'c'].map((key) => set(key, `${key} 1`)));
  await set('a', '');
  await removeMany(['b', 'never there']);
  killed.end();

  const { keyValue } = startRun(body).phone;
  expect(await keyValue.keys()).toEqual(['a', 'c', "it's"]);
  expect(await Promise.all(['a', 'b', "it's"].map(keyValue.get))).toEqual(['', null, "it's 1"]);
});
