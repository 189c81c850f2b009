import { expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { phone, usePhone } from '../platform/phone';
import { jsonStore } from './jsonStore';

test('values come back as they were stored; what is no JSON is refused', async () => {
  usePhone(startRun(memoryPhone('alice')).phone);
  await jsonStore.set('lastDialedUri', { uri: 'bob@a.test', ts: 1 });
  expect(await jsonStore.get('lastDialedUri')).toEqual({ uri: 'bob@a.test', ts: 1 });
  await jsonStore.remove('lastDialedUri');
  expect(await jsonStore.get('lastDialedUri')).toBeNull();
  await phone.keyValue.set('lastDialedUri', 'bob');
  await expect(jsonStore.get('lastDialedUri')).rejects.toThrow();
});

test('a private key that was set aside is stored unreadable, and one from before is still read', async () => {
  usePhone(startRun(memoryPhone('alice')).phone);
  const keys = { private: 'PRIVATE KEY', public: 'public', at: '2026-03-07' };
  await jsonStore.set('keyArchive:alice@a.test:0123456789ABCDEF', keys);
  expect(await phone.keyValue.get('keyArchive:alice@a.test:0123456789ABCDEF')).not.toContain('PRIVATE');
  expect(await jsonStore.get('keyArchive:alice@a.test:0123456789ABCDEF')).toEqual(keys);
  await phone.keyValue.set('keyArchive:old@a.test:1', JSON.stringify(keys));
  expect(await jsonStore.get('keyArchive:old@a.test:1')).toEqual(keys);
});
