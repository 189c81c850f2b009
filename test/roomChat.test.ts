import { expect, test, vi } from 'vitest';
import type { RoomVisit } from '../src/conference/visit/RoomVisit';
import type { ChatMessage } from '../src/foundation/chatMessage';
import { rowsOf } from '../src/foundation/database';
import { openTown, say, type Handset } from './kit';
import { isAtRest } from './kit/calling';

const TEA = 'tea@conference.alpha.test';
const enter = ({ nuvra }: Handset): void => void nuvra.callKeepStartConference(TEA, { audio: true, video: false });
const visitOf = ({ nuvra }: Handset): RoomVisit => nuvra._visit!;
async function leave(...people: Handset[]): Promise<void> {
  for (const { nuvra } of people) nuvra.hangupCall(nuvra._visit!.conference.id, 'user_hangup_conference_confirmed');
  for (const { nuvra } of people) await expect.poll(() => nuvra.state.currentCall).toBeNull();
}
async function comeBack(...people: Handset[]): Promise<void> {
  for (const one of people) enter(one);
  for (const { nuvra } of people) await expect.poll(() => nuvra.state.currentCall?.state).toBe('established');
}
const filesOf = (handset: Handset): ChatMessage[] =>
  visitOf(handset).chat.messages.filter(({ metadata }) => metadata.filename);
const namesOf = (handset: Handset): unknown[] => filesOf(handset).map(({ metadata }) => metadata.filename);
async function share(by: Handset, name: string, text: string): Promise<void> {
  const path = `${by.platform.files.caches}/${name}`;
  await by.platform.files.writeText(path, text);
  await visitOf(by).files.share({ uri: `file://${path}` });
}
const said = (handset: Handset): string[] =>
  visitOf(handset)
    .chat.messages.map(({ text }) => text!.replace(/ at [\d:]+ [AP]M$/, ''))
    .toReversed();

async function inRoom(...names: ('alice' | 'bob' | 'carol')[]): Promise<Handset[]> {
  const town = await openTown();
  const handsets: Handset[] = [];
  for (const name of names) handsets.push(await town.signIn(name));
  for (const one of handsets) enter(one);
  for (const one of handsets)
    await expect.poll(() => visitOf(one)?.conference.participants.length).toBe(names.length - 1);
  return handsets;
}

test('what is said in a room is there once, also for whoever reads at home meanwhile', async () => {
  const [alice, bob] = (await inRoom('alice', 'bob')) as [Handset, Handset];
  alice.nuvra.goBackToHomeFromConference();
  visitOf(bob).chat.say('ok');
  visitOf(bob).chat.say('ok');
  await expect.poll(() => said(alice).filter((text) => text === 'ok')).toHaveLength(2);
  expect(visitOf(alice).chat.unread).toBe(2);
  expect(said(alice).join()).not.toContain('Welcome!');
});

test('everybody is muted by one, who goes on speaking', async () => {
  const [alice, bob, carol] = (await inRoom('alice', 'bob', 'carol')) as [Handset, Handset, Handset];
  bob.nuvra.goBackToHomeFromConference();
  visitOf(alice).conference.muteAudioParticipants();
  for (const one of [bob, carol]) {
    await expect.poll(() => one.nuvra._isCallMuted()).toBe(true);
    expect(said(one).filter((text) => text.startsWith('You were muted'))).toEqual([
      `You were muted by ${alice.address}`,
    ]);
  }
  expect(alice.nuvra._isCallMuted()).toBe(false);
});

test('nobody opens a microphone but its owner, who reads once that they are awaited', async () => {
  const [alice, bob] = (await inRoom('alice', 'bob')) as [Handset, Handset];
  const { conference } = visitOf(alice);
  const [seat] = visitOf(bob).conference.participants;
  const askTwice = async (word: string): Promise<void> => {
    for (let time = 0; time < 2; time += 1) visitOf(bob).conference.muteParticipant(seat!.publisherId, false);
    visitOf(bob).chat.say(word);
    await expect.poll(() => said(alice)).toContain(word); // by then, she has been asked
  };
  const reminders = (): string[] => said(alice).filter((text) => text.includes('speak'));
  const reminder = `You were asked to speak by ${bob.address}`;
  alice.nuvra.toggleMute(conference.id, true);
  alice.phone.lock();
  await askTwice('Alice?');
  expect(reminders()).toEqual([reminder]);
  expect(conference.getLocalStreams()[0]!.getAudioTracks()).toMatchObject([{ enabled: false }]);
  for (const isMuted of [false, true]) alice.nuvra.toggleMute(conference.id, isMuted);
  await askTwice('Alice!');
  expect(reminders()).toEqual([reminder, reminder]);
});

test('two files of one name reach everybody, and one that is deleted stays with the others', async () => {
  const [alice, bob] = (await inRoom('alice', 'bob')) as [Handset, Handset];
  for (const text of ['one', 'another']) await share(bob, 'notes.txt', text);
  await expect
    .poll(() => new Set(filesOf(alice).map(({ metadata }) => metadata.filename)))
    .toEqual(new Set(['notes.txt', 'notes (2).txt']));
  const [newest] = filesOf(alice);
  visitOf(alice).files.toggle(newest!);
  await expect.poll(() => filesOf(alice)[0]!.received).toBe(true);
  expect(await alice.platform.files.readText(filesOf(alice)[0]!.metadata.local_url!)).toBe('another');
  await visitOf(alice).files.remove(filesOf(alice)[0]!);
  expect([filesOf(alice).length, filesOf(bob).length]).toEqual([1, 2]);
});

test.each([
  ['a photo', 'garden.jpg', ''],
  ['a photo from among the documents of an iPhone', 'garden.HEIC', '\0\0\0\x18ftypheic'],
])('%s tells nobody in the room where it was taken', async (_what, name, head) => {
  const [alice] = (await inRoom('alice', 'bob')) as [Handset, Handset];
  await share(alice, name, `${head}GPSLatitude="52"`);
  await expect.poll(() => filesOf(alice)[0]?.sent).toBe(true);
  expect(await alice.platform.files.readText(filesOf(alice)[0]!.metadata.local_url!)).toBe(`${head}GPSLatitude="  "`);
});

test('two people share a file of one name at the same moment, and each gets the other one', async () => {
  const [alice, bob] = (await inRoom('alice', 'bob')) as [Handset, Handset];
  await Promise.all([alice, bob].map((one) => share(one, 'photo.txt', one.owner)));
  const textFor = async (reader: Handset): Promise<string> => {
    const theirs = (): ChatMessage | undefined => filesOf(reader).find(({ direction }) => direction === 'incoming');
    await expect.poll(theirs).toBeDefined();
    visitOf(reader).files.toggle(theirs()!);
    await expect.poll(() => theirs()!.received).toBe(true);
    return reader.platform.files.readText(theirs()!.metadata.local_url!);
  };
  expect([await textFor(alice), await textFor(bob)]).toEqual(['bob', 'alice']);
  for (const one of [alice, bob]) expect(new Set(namesOf(one))).toEqual(new Set(['photo.txt', 'photo (2).txt']));
});

test('a file keeps its place in the chat, also for whoever comes back when much was said since', async () => {
  const [alice, bob] = (await inRoom('alice', 'bob')) as [Handset, Handset];
  await share(bob, 'old.txt', 'old');
  await expect.poll(() => namesOf(alice)).toEqual(['old.txt']);
  alice.nuvra.setState({ messageLimit: 3 });
  for (const word of ['so', 'much', 'was', 'said']) visitOf(bob).chat.say(word);
  await expect.poll(() => said(alice)).toContain('said');
  await leave(alice);
  await comeBack(alice);
  await share(bob, 'new.txt', 'new');
  await expect.poll(() => namesOf(alice)).toContain('new.txt');
  expect(namesOf(alice)).toEqual(['new.txt']);
});

test('a file is what the room says it is: no record that somebody sends, and no name that is turned round', async () => {
  const [alice, bob] = (await inRoom('alice', 'bob')) as [Handset, Handset];
  const { files } = alice.platform;
  const backup = `${files.documents}/${alice.address}/history/messages/backup.json`;
  await files.makeFolder(backup.slice(0, backup.lastIndexOf('/')));
  await files.writeText(backup, 'all that she has');
  await say(alice, 'carol@alpha.test', 'see you', 'letter');
  const stored = async (): Promise<unknown> =>
    rowsOf(await alice.nuvra.ExecuteQuery("select content, to_uri from messages where msg_id = 'letter'"))[0];
  const letter = await stored();
  const { conference } = visitOf(bob);
  const record = { filename: 'Menu.pdf', local_url: backup, transfer_id: 'letter' };
  (conference as unknown as { _sendRequest(request: object, done: null): void })._sendRequest(
    {
      nuvrartc: 'videoroom-message',
      session: conference.id,
      message_id: 'letter',
      content: JSON.stringify(record),
      content_type: 'application/nuvra-file-transfer',
    },
    null,
  );
  await share(bob, 'Men\u202Efdp.apk', 'soup');
  await expect.poll(() => filesOf(alice).map(({ metadata }) => metadata.filename)).toEqual(['Menfdp.apk']);
  visitOf(alice).files.toggle(filesOf(alice)[0]!);
  await expect.poll(() => filesOf(alice)[0]!.received).toBe(true);
  const [menu] = filesOf(alice);
  expect(await files.readText(menu!.metadata.local_url!)).toBe('soup');

  await visitOf(alice).files.remove(menu!);
  await visitOf(alice).files.remove({ ...menu!, _id: 'letter', metadata: record }); // as an older version has kept it
  expect(await files.exists(menu!.metadata.local_url!)).toBe(false);
  expect(await files.readText(backup)).toBe('all that she has');
  expect(await stored()).toEqual(letter);
});

test('a file that is shared in each conference is there each time, and none is taken for another', async () => {
  const [alice, bob] = (await inRoom('alice', 'bob')) as [Handset, Handset];
  const days = ['Monday', 'Friday', 'Friday'];
  for (const [past, day] of days.entries()) {
    if (past > 0) {
      await leave(alice, bob);
      await comeBack(alice, bob);
    }
    await share(alice, 'agenda.txt', day);
    await expect.poll(() => filesOf(bob)).toHaveLength(past + 1);
    if (day === 'Monday') continue; // he will think of it when it has gone with the conference
    visitOf(bob).files.toggle(filesOf(bob)[0]!);
    await expect.poll(() => filesOf(bob)[0]!.received).toBe(true);
  }
  visitOf(bob).files.toggle(filesOf(bob)[2]!);
  await expect.poll(() => filesOf(bob)[2]!.failed).toBe(true);
  const textsOf = (handset: Handset): Promise<string[]> => {
    const { files } = handset.platform;
    const textAt = async (path?: string | null): Promise<string> => (path ? files.readText(path) : 'gone');
    return Promise.all(filesOf(handset).map(({ metadata }) => textAt(metadata.local_url)));
  };
  expect(await textsOf(alice)).toEqual(['Friday', 'Friday', 'Monday']);
  expect(await textsOf(bob)).toEqual(['Friday', 'Friday', 'gone']);

  await leave(alice);
  await comeBack(alice); // bob has stayed, and the room names her own file to her
  await expect.poll(() => visitOf(alice).conference.sharedFiles).toHaveLength(1);
  await expect.poll(() => filesOf(alice)).toHaveLength(3);
});

test('whoever comes back on another phone fetches what they have shared themselves', async () => {
  const town = await openTown();
  const [phone, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  for (const one of [phone, bob]) enter(one);
  await expect.poll(() => visitOf(phone)?.conference.participants.length).toBe(1);
  await share(phone, 'notes.txt', 'minutes');
  await leave(phone);
  const tablet = await town.signIn('alice', { phone: 'tablet' });
  enter(tablet);
  const notes = (): ChatMessage | undefined => visitOf(tablet)?.chat.messages.find(({ metadata }) => metadata.filename);
  await expect.poll(() => notes()?.direction).toBe('outgoing');
  // Else it looks as if it were still on its way up, or lost, and can't be fetched.
  expect(notes()).toMatchObject({ pending: false, failed: false, sent: true });
  const stored = async (): Promise<unknown> => {
    const { _id: id } = notes()!;
    const [row] = rowsOf(await tablet.nuvra.ExecuteQuery('select received from messages where msg_id = ?', [id]));
    return row;
  };
  await expect.poll(stored).toEqual({ received: null });
  visitOf(tablet).files.toggle(notes()!);
  await expect.poll(() => notes()!.received).toBe(true);
  expect(await tablet.platform.files.readText(notes()!.metadata.local_url!)).toBe('minutes');
});

test('the others see that somebody writes, and half a sentence waits', async () => {
  const [alice, bob] = (await inRoom('alice', 'bob')) as [Handset, Handset];
  const heard: string[] = [];
  visitOf(alice).conference.on('composingIndication', ({ sender }) => heard.push(sender.uri));
  for (const draft of ['H', 'He', 'Hel']) visitOf(bob).write(draft);
  await expect.poll(() => heard).toEqual([bob.address]);
  expect(visitOf(bob).draft).toBe('Hel');
});

test('whoever is removed reads why the room has closed', async () => {
  const [alice, bob] = (await inRoom('alice', 'bob')) as [Handset, Handset];
  const notice = vi.spyOn(bob.nuvra, 'postSystemNotification');
  visitOf(alice).conference.removeParticipants([bob.address]);
  await expect.poll(() => notice.mock.calls).toEqual([['Disconnected', { body: 'by somebody in the room tea' }]]);
  expect(bob.nuvra.currentRoute).toBe('/ready');
});

test('whoever is removed while the line is lost does not come back by themselves', async () => {
  const [alice, bob] = (await inRoom('alice', 'bob')) as [Handset, Handset];
  const notice = vi.spyOn(bob.nuvra, 'postSystemNotification');
  const media = visitOf(bob).conference._pc!;
  bob.loseNetwork();
  visitOf(alice).conference.removeParticipants([bob.address]);
  await expect.poll(() => visitOf(alice).conference.participants).toEqual([]);
  Object.assign(media, { connectionState: 'failed' }).dispatchEvent(new Event('connectionstatechange'));
  await expect.poll(() => bob.nuvra.state.reconnectingCall).toBe(true);
  bob.regainNetwork();
  await expect.poll(() => notice.mock.lastCall).toEqual(['Disconnected', { body: 'by somebody in the room tea' }]);
  await isAtRest(bob);
});

test('what is said without a line has not arrived, should the app end, and else comes in the order in which it was said', async () => {
  const [alice, bob] = (await inRoom('alice', 'bob')) as [Handset, Handset];
  const words = ['once', 'upon', 'a', 'time', 'there', 'was'];
  const arrivals = async (): Promise<unknown[]> => {
    const text = `select received from messages where content in ('${words.join("', '")}') order by timestamp`;
    return rowsOf(await alice.nuvra.ExecuteQuery(text)).map(({ received }) => received);
  };
  alice.loseNetwork();
  for (const word of words) visitOf(alice).chat.say(word);
  await expect.poll(arrivals).toEqual(words.map(() => 0));
  alice.regainNetwork();
  await expect.poll(() => said(bob).filter((text) => words.includes(text))).toEqual(words);
  await expect.poll(arrivals).toEqual(words.map(() => 1));
});

test('whoever writes sees that it has arrived, and who is there already is not awaited', async () => {
  const [alice, bob] = (await inRoom('alice', 'bob')) as [Handset, Handset];
  const { chat, invitees } = visitOf(alice);
  chat.say('hello');
  const [first] = chat.messages;
  await expect.poll(() => chat.messages.find(({ text }) => text === 'hello')?.received).toBe(true);
  expect(chat.messages).not.toContain(first); // else no screen would draw it anew
  await invitees.invite([bob.address]);
  await expect.poll(() => said(alice)).toContain(`${bob.address} was invited`);
  expect(invitees.invitations.size).toBe(0);
});

test('what somebody said in a room stays on all phones, whatever others do with its id', async () => {
  const town = await openTown();
  const [alice, bob, mallory] = [await town.signIn('alice'), await town.signIn('bob'), await town.signIn('mallory')];
  for (const one of [alice, bob, mallory]) enter(one);
  await expect.poll(() => visitOf(alice)?.conference.participants.length).toBe(2);
  visitOf(bob).chat.say('I pay');
  await expect.poll(() => said(alice)).toContain('I pay');
  const id = visitOf(alice).chat.messages.find(({ text }) => text === 'I pay')!._id;
  await leave(alice, mallory);
  const texts = async ({ nuvra }: Handset, peer: string): Promise<unknown[]> =>
    (await nuvra.getMessages(peer)).filter(({ system }) => !system).map(({ text }) => text);

  const { nuvra } = alice;
  const spam = { id, contentType: 'text/plain', timestamp: new Date() };
  mallory.nuvra._sendMessage({ ...spam, address: alice.address, body: 'spam' });
  await expect.poll(() => texts(alice, mallory.address)).toEqual(['spam']);
  mallory.nuvra.state.account!.removeMessage({ id, receiver: alice.address });
  await expect.poll(() => texts(alice, mallory.address)).toEqual([]);
  await nuvra._rejectMeetingRequest({ fromUri: mallory.address, requestId: id });
  await nuvra._saveCallNote({ peer: mallory.address, text: 'Missed call', direction: 'incoming', callId: id });
  for (const { _id } of await nuvra.getMessages(mallory.address)) await nuvra.deleteMessage(_id, mallory.address);
  await nuvra.deleteMessage(id, mallory.address); // as the bubble of a live place
  expect(await texts(alice, TEA)).toEqual(['I pay']);
  await alice.reopen();
  await alice.registered();
  await expect.poll(() => alice.nuvra.state.journalSyncActive).toBe(false);
  expect(await texts(alice, TEA)).toEqual(['I pay']);

  // On a new tablet, something else has taken the id already.
  const carol = await town.signIn('carol');
  carol.nuvra._sendMessage({ ...spam, address: alice.address, body: 'hi' });
  await expect.poll(() => texts(alice, carol.address)).toEqual(['hi']);
  const { path } = await alice.nuvra.backupMessages();
  const tablet = await town.signIn('alice', { phone: 'tablet', isNew: true });
  await expect.poll(() => texts(tablet, carol.address)).toEqual(['hi']);
  const copy = `${tablet.platform.files.documents}/backup.json`;
  await tablet.platform.files.writeText(copy, await alice.platform.files.readText(path!));
  await tablet.nuvra.restoreMessagesFromBackup(copy);
  expect(await texts(tablet, TEA)).toEqual(['I pay']);
  expect(await texts(tablet, carol.address)).toEqual(['hi']);
});
