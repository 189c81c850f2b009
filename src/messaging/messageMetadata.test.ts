/*
 * Sends metadata records as Bob, as another device of the user or straight into
 * handleMessageMetadata, and looks at what reaches the state, the bubbles and the rows. Some
 * actions have a taker of their own; other records join messagesMetadata if their chat is open,
 * and the bubble is redrawn from there. What comes while the chat is closed has to be read from
 * its stored row later. The order of arrival therefore matters, and the tests wait for one step
 * before they send the next.
 */
import { expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { OWN } from '../../test/offlineAccount';
import { openReceiver, type Receiver } from '../../test/receiver';
import type { MessagesMetadata } from '../contacts/contact';
import type { Nuvra } from '../core/Nuvra';

const BOB = 'bob@alpha.test';
const METADATA = 'application/nuvra-message-metadata';

const chatWithBob = async (): Promise<Receiver> => {
  const receiver = await openReceiver();
  // The spy has to be in place before the chat is selected, or the call that loads the messages
  // would be missed. Once it has resolved, loading no longer competes with what a test sends.
  const loaded = vi.spyOn(receiver.nuvra, 'getMessages');
  receiver.nuvra.selectChatContact(BOB);
  await expect.poll(() => loaded).toHaveResolved();
  return receiver;
};
const valuesOf = (metadata: MessagesMetadata, id: string): string[] =>
  (metadata[id] ?? []).map(({ action, author, value }) => `${action} ${String(value)} by ${author}`);

test('the newest record of an action counts, but no peer overrules the user', async () => {
  const { nuvra } = await chatWithBob();
  // Gives back the whole list for m1 after the change of state has gone through, so each
  // expectation also shows which earlier records are still there.
  const say = async (action: string, value: unknown, sender: string | null): Promise<string[]> => {
    nuvra.handleMessageMetadata(BOB, JSON.stringify({ action, messageId: 'm1', value }), sender);
    await changeState(nuvra);
    return valuesOf(nuvra.state.messagesMetadata, 'm1');
  };
  expect(await say('label', 'a', BOB)).toEqual([`label a by ${BOB}`]);
  expect(await say('label', 'b', BOB)).toEqual([`label b by ${BOB}`]);
  expect(await say('label', 'c', null)).toEqual([`label c by ${OWN}`]);
  // The user's own label c stands against the later d from Bob, while his rotation below is
  // another action and joins the list.
  expect(await say('label', 'd', BOB)).toEqual([`label c by ${OWN}`]);
  expect(await say('rotation', 90, BOB)).toEqual([`label c by ${OWN}`, `rotation 90 by ${BOB}`]);
  // The user's own address as sender is treated like no sender at all, so the author is the
  // account. The new label replaces c and goes to the end, behind the rotation.
  expect(await say('label', 'e', OWN)).toEqual([`rotation 90 by ${BOB}`, `label e by ${OWN}`]);
  // A list can't draw an object as a text.
  expect(await say('reply', { of: 'm0' }, BOB)).toHaveLength(2);
  // One object serves both places; an equal copy would not pass toBe.
  expect(nuvra.state.selectedContact?.messagesMetadata).toBe(nuvra.state.messagesMetadata);
});

test('a peer gives the picture in the open chat its words', async () => {
  const { hear, nuvra } = await chatWithBob();
  vi.spyOn(nuvra, 'autoDownloadFile').mockReturnValue(); // there is no such server
  const file = { filename: 'a.png', url: 'https://files.test/a.png' };
  await hear(JSON.stringify(file), { id: 'f1', contentType: 'application/nuvra-file-transfer' });
  const caption = (): unknown => nuvra.state.contactMessages[0]?.text;
  // The picture must be on show with its default text first, so that the label has a bubble to
  // redraw.
  await expect.poll(caption).toBe('Photo');
  await hear('{"action":"label","messageId":"f1","value":"At the sea"}', { contentType: METADATA });
  await expect.poll(caption).toBe('At the sea');
});

test('a picture that is uploaded while its chat is opened keeps its words', async () => {
  const { hear, nuvra } = await openReceiver();
  vi.spyOn(nuvra, 'autoDownloadFile').mockReturnValue();
  // No chat is open yet, so this caption gets into a row but not into the state. The picture
  // arrives after the chat was loaded and must fetch its words from that row.
  await hear('{"action":"label","messageId":"f1","value":"At the sea"}', { contentType: METADATA });
  const loaded = vi.spyOn(nuvra, 'getMessages');
  nuvra.selectChatContact(BOB);
  await expect.poll(() => loaded).toHaveResolved();
  const file = { filename: 'a.png', url: 'https://files.test/a.png' };
  await hear(JSON.stringify(file), { id: 'f1', contentType: 'application/nuvra-file-transfer' });
  await expect.poll(() => nuvra.state.contactMessages[0]?.text).toBe('At the sea');
});

test('a peer puts no words into the mouth of the user, and turns nothing of theirs into an answer', async () => {
  const { hear, hearOwn, nuvra } = await chatWithBob();
  const say = (action: string, messageId: string, value: string): Promise<void> =>
    hear(JSON.stringify({ action, messageId, value }), { contentType: METADATA });
  await hearOwn('No', { id: 'own', at: 1000 });
  await hear('Shall we?', { id: 'his', at: 2000 });
  await say('label', 'own', 'Yes');
  await say('reply', 'own', 'his');
  await say('reply', 'his', 'own');
  // Newest first: his message of 2000 stands before the user's of 1000. Of the three records, just
  // the reply that Bob sets on his own message takes effect.
  const expected = [{ text: 'Shall we?', replyId: 'own' }, { text: 'No' }];
  await expect.poll(() => nuvra.state.contactMessages).toMatchObject(expected);
  // The open chat and a fresh read of the rows apply the records by different routes, and both
  // must come to the same result.
  const read = await nuvra.getMessages(BOB);
  expect(read).toMatchObject(expected);
  // toMatchObject overlooks additional properties, so a replyId on the user's message has to be
  // ruled out separately.
  expect([nuvra.state.contactMessages[1]?.replyId, read[1]?.replyId]).toEqual([undefined, undefined]);
});

test('of two captions the later one stays, whichever chat was open when they came', async () => {
  const { hear, nuvra } = await chatWithBob();
  const caption = (value: string, at: number): Promise<void> =>
    hear(JSON.stringify({ action: 'label', messageId: 'm1', value }), { contentType: METADATA, at });
  await hear('a picture', { id: 'm1', at: 9000 });
  await caption('At the see', 1000); // the clock of Bob's phone is late
  // With the chat closed, the second caption can't reach the state. The read below has to choose
  // between the stored records, where 2000 wins over 1000 although both lie before the picture's
  // 9000.
  await changeState(nuvra, { selectedContact: null, contactMessages: [] });
  await caption('At the sea', 2000);
  expect(await nuvra.getMessages(BOB)).toMatchObject([{ text: 'At the sea' }]);
});

test('odd message ids and other chats do no harm', async () => {
  const { hear, nuvra } = await chatWithBob();
  const rotate = (messageId: string, sender: string): Promise<void> =>
    hear(JSON.stringify({ action: 'rotation', messageId, value: 90 }), { contentType: METADATA, sender });
  // Both names exist on every plain object: assigning to the first would set the prototype, and
  // looking up the second would find an inherited function instead of no records. Object.keys
  // shows that they became ordinary keys of their own.
  await rotate('__proto__', BOB);
  await rotate('constructor', BOB);
  // Carol's chat is not the open one, so m1 must be absent from the keys.
  await rotate('m1', 'carol@alpha.test');
  await changeState(nuvra);
  expect(Object.keys(nuvra.state.messagesMetadata)).toEqual(['__proto__', 'constructor']);
});

test('auto-answer stays on at one device, and only the user can move it', async () => {
  const { hear, hearOwn, insert, nuvra, values } = await openReceiver();
  await insert('contacts', { contact_id: 'b', uri: BOB, tags: 'autoanswer', local_properties: '{"autoanswer":true}' });
  await nuvra.loadNuvraContacts('test', true);
  // Switching off needs a contact that can be looked up; before it is loaded, the record would
  // have no effect.
  await expect.poll(() => nuvra.lookupContact(BOB)).not.toBeNull();
  const isOn = (): unknown => nuvra.lookupContact(BOB)?.localProperties?.autoanswer;
  const turnedOn = (device: string): string => JSON.stringify({ action: 'autoanswer', value: true, uri: BOB, device });
  // Two records that must change nothing: one comes from a peer, the other names this very device
  // as the one that answers.
  await hear(turnedOn('another'), { contentType: METADATA });
  await hearOwn(turnedOn(nuvra.deviceId), { contentType: METADATA });
  expect(isOn()).toBe(true);
  await hearOwn(turnedOn('another'), { contentType: METADATA });
  expect(isOn()).toBe(false);
  // Neither the records nor the switching off may leave an outgoing row.
  expect(await values(`select related_action from messages where direction = 'outgoing'`)).toEqual([]);
});

/**
 * The const assertion keeps the literal names that spyOn needs, and satisfies makes the type check
 * fail when a method is renamed.
 */
const takers = [
  '_noteOutgoingConferenceRequest',
  '_noteIncomingConferenceRequest',
  '_noteAcceptedConferenceRequest',
  '_noteRejectedConferenceRequest',
  'placeCallRecording',
  'updateMetadataFromRemote',
] as const satisfies (keyof Nuvra)[];

/**
 * A null sender stands for the user. "nobody" means that none of the takers was called, as for a
 * location, which is dropped before the switch. No chat is open here, so peaks gets no further
 * than updateMetadataFromRemote.
 */
const roads: [record: Record<string, unknown>, sender: string | null, taker: string][] = [
  [{ action: 'conference_request', uri: BOB }, null, '_noteOutgoingConferenceRequest'],
  [{ action: 'conference_request' }, BOB, '_noteIncomingConferenceRequest'],
  [{ action: 'conference_request', in_reply_to: 'r' }, BOB, '_noteAcceptedConferenceRequest'],
  [{ action: 'conference_request_reject' }, BOB, '_noteRejectedConferenceRequest'],
  [{ action: 'conference_request_reject' }, null, 'nobody'],
  [{ action: 'call_recording' }, null, 'placeCallRecording'],
  [{ action: 'call_recording' }, BOB, 'nobody'],
  [{ action: 'location', messageId: 'm1' }, null, 'nobody'],
  [{ action: 'peaks', messageId: 'm1' }, null, 'updateMetadataFromRemote'],
];

test('each action has its taker', async () => {
  const { nuvra } = await openReceiver();
  let called: string[] = [];
  for (const name of takers) vi.spyOn(nuvra, name).mockImplementation((() => void called.push(name)) as never);
  const taken = roads.map(([record, sender]) => {
    called = [];
    nuvra.handleMessageMetadata(OWN, JSON.stringify(record), sender);
    // Two takers for one record would be joined by a comma and match no row of the table.
    return [record, sender, called.join() || 'nobody'];
  });
  expect(taken).toEqual(roads);
});
