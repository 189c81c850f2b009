import { expect, test, vi } from 'vitest';
import { OWN } from '../../test/offlineAccount';
import { openReceiver } from '../../test/receiver';
import { rowsOf } from '../foundation/database';
import type { Value } from '../platform/database';

const BOB = 'bob@alpha.test';
/** They hold only the few rows that are meant. */
const SHORT_INDEX = /idx_messages_(?:pending|receipt_owed|sealed_notes|unconfirmed)/;

test('whatever happens to one message, the others are not read', async () => {
  const { hear, hearOwn, nuvra } = await openReceiver();
  const asked = new Map<string, Value[]>();
  const execute = nuvra.ExecuteQuery;
  vi.spyOn(nuvra, 'ExecuteQuery').mockImplementation((text, values = []) => {
    asked.set(text, values);
    return execute(text, values);
  });
  await hear('hello', { id: 'a' });
  await hear('{"action":"consumed","messageId":"a"}', { contentType: 'application/nuvra-message-metadata' });
  await hearOwn('hi', { id: 'b' });
  nuvra.messageStateChanged('b', 'delivered', {});
  await nuvra.confirmRead(BOB, 'initial_load');
  await nuvra.sendPendingMessages();
  await nuvra.getMessages(BOB);
  await nuvra._openSealedNotes();
  await nuvra._applyPendingPeaks('a');
  await nuvra._markRead(OWN, BOB, { until: new Date(), earlier: ['a'], later: [] });
  await nuvra.deleteMessageSync('a', BOB);
  await nuvra.deleteMessage('b', BOB, false);

  const statements = [...asked].filter(([text]) => /^(?:select|update|delete)\b.*\bmessages\b/is.test(text.trim()));
  expect(statements.length).toBeGreaterThan(9);
  for (const [text, values] of statements) {
    const plan = rowsOf(await execute(`explain query plan ${text}`, values)).map(({ detail }) => String(detail));
    const readsAll = plan.filter(
      (step) => /^SCAN messages|^SEARCH messages .*\(account=\?\)$/.test(step) && !SHORT_INDEX.test(step),
    );
    expect([text, readsAll]).toEqual([text, []]);
  }
});
