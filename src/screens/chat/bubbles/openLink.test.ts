import { expect, test, vi } from 'vitest';
import { type Phone, usePhone } from '../../../platform/phone';
import { openLink } from './openLink';

test('the phone gets links of all kinds, but none that could run', () => {
  const open = vi.fn(async () => undefined);
  usePhone({ app: { open } } as unknown as Phone);
  const harmless = ['https://a.example/b?c#d', 'ftp://a.example', 'mailto:bob@a.example'];
  const scripts = ['javascript://a.example/%0aalert(1)', ' JavaScript:alert(1)', 'data://text/html,a', 'vbscript://a'];
  for (const address of [...scripts, ...harmless]) openLink(address);
  expect(open.mock.calls.flat()).toEqual(harmless);
});
