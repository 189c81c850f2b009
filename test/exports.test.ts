import { request as httpRequest } from 'node:http';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { ExportServer } from '../src/export/exportServer';
import { rowsOf } from '../src/foundation/database';
import { addressOf, befriend, type Handset, openTown, say, written } from './kit';
import { edit, settled, tagsOf } from './kit/addressBook';
import { stranger } from './kit/byWire';

/** Of the run that was opened last: each has modules of its own. */
const startExport = async (phone: Handset, server: ExportServer): Promise<ReturnType<ExportServer['getStatus']>> => {
  onTestFinished(() => server.stop());
  const source = await phone.nuvra._exportSource();
  return server.start({ accountId: phone.address, userAgent: 'A phone', source, tls: false });
};
const statusOf = (address: string): Promise<number> =>
  new Promise((answered, failed) =>
    httpRequest(address, ({ statusCode = 0 }) => answered(statusCode))
      .on('error', failed)
      .end(),
  );

test('a second phone gets what it lacks, once it hears of the offer, and nobody else in the network', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const { ExportServer } = await import('../src/export/exportServer');
  const { createImportClient } = await import('../src/export/importClient');
  const { importTransport } = await import('../src/export/importTransport');
  await befriend(alice, 'bob');
  await say(alice, 'bob@alpha.test', 'See https://example.org at <b>12</b>', 'm1');
  await say(alice, 'bob@alpha.test', 'late', 'm2');
  const offer = await startExport(alice, new ExportServer());
  const tablet = await town.signIn('alice', { phone: 'tablet' });
  await alice.nuvra.announceDataExport(offer.httpUrl!, offer.deviceKey!, offer.enc!);
  await expect.poll(() => tablet.nuvra.state.importDataExport?.server).toBe(offer.httpUrl);

  const summary = `${offer.httpUrl}/api/summary`;
  expect(await statusOf(summary)).toBe(401);
  expect(await statusOf(`${summary}?token=${offer.deviceKey}`)).toBe(401); // in the clear it opens nothing
  expect(await statusOf(`${summary}?token=${offer.token}`)).toBe(200);

  const { server, key, enc } = tablet.nuvra.state.importDataExport!;
  const client = createImportClient({ server, token: key, ...importTransport(enc) });
  const { nuvra } = tablet;
  await nuvra.ExecuteQuery(`delete from messages where msg_id in ('m1', 'm2')`);
  await nuvra.saveSystemMessage('mallory@alpha.test', 'spam', 'incoming', { id: 'm2' }); // whoever knew the id
  const run = async (): Promise<unknown> =>
    client.importSelection({ kind: 'messages' }, (offered) => nuvra.getLocalExportIds('messages', offered), {
      onRows: (rows) => nuvra.importExportMessageRows(rows, 'A phone'),
      onFile: async () => false,
      onProgress: () => undefined,
      shouldCancel: () => false,
    });
  expect(await run()).toMatchObject({ imported: 2 });
  expect(await run()).toMatchObject({ imported: 0, newCount: 0 });
  const shown = await nuvra.getMessages('bob@alpha.test');
  expect(shown.map(({ text }) => text)).toEqual(['late', 'See https://example.org at <b>12</b>']);
});

test('a room is exported in the order of its chat, and each line says who wrote it', async () => {
  const town = await openTown();
  const phones = [await town.signIn('alice'), await town.signIn('bob'), await town.signIn('carol')];
  const { nuvra } = phones[0]!;
  const room = 'tea@conference.alpha.test';
  for (const phone of phones) void phone.nuvra.callKeepStartConference(room, { audio: true, video: false });
  for (const phone of phones)
    await expect.poll(() => phone.nuvra._visit?.conference.participants.length, { timeout: 5000 }).toBe(2);
  for (const line of ['tea', 'or coffee'])
    for (const phone of phones) phone.nuvra._visit!.chat.say(`${line}, says ${phone.address}`);
  const said = async (): Promise<string[]> =>
    (await nuvra.getMessages(room)).flatMap(({ text }) => (text?.includes('says') ? [text] : [])).toReversed();
  await expect.poll(said).toHaveLength(6);

  const { ExportDataProvider } = await import('../src/export/exportDataProvider');
  const { renderChatHtml, renderChatTxt } = await import('../src/export/transcripts');
  const { address } = phones[0]!;
  const items = await new ExportDataProvider(address, 'A phone', await nuvra._exportSource()).getMessages();
  for (const [render, line] of [
    [renderChatTxt, /\] (.*): (.*says.*)/g],
    [renderChatHtml, /<small>(.*?),.*?<\/small>(.*says.*?)</g],
  ] as const) {
    const transcript = new TextDecoder().decode(render(address, room, '', items));
    expect([...transcript.matchAll(line)].map(([, writer, text]) => [writer, text])).toEqual(
      (await said()).map((text) => [text.split('says ')[1], text]),
    );
  }
});

test('what somebody has sent sealed is exported as it can be read here, without a try to open it', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  await befriend(alice, 'bob');
  await say(alice, 'bob@alpha.test', 'Lunch?', 'm1');
  const marks = async (): Promise<unknown> =>
    rowsOf(await alice.nuvra.ExecuteQuery(`select encrypted from messages where msg_id = 'm1'`));
  await expect.poll(marks).toEqual([{ encrypted: 1 }]);
  const { ExportDataProvider } = await import('../src/export/exportDataProvider');
  const source = await alice.nuvra._exportSource();
  const open = vi.spyOn(source, 'open');
  const items = await new ExportDataProvider(alice.address, 'A phone', source).getMessages();
  expect(items.map(({ content }) => content)).toContain('Lunch?');
  expect(open).not.toHaveBeenCalled();
});

test('a backup brings back what was deleted, and sends nothing to anybody', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await befriend(alice, 'bob');
  await say(bob, alice.address, 'Hello', 'm0');
  await expect.poll(() => alice.nuvra.lookupContact(bob.address)?.lastMessage).toBe('Hello');
  alice.loseNetwork();
  await say(alice, bob.address, 'late', 'm1');
  // How much of a voice message was heard: the app itself replaces such notes.
  await alice.nuvra.ExecuteQuery(
    `insert into messages (account, msg_id, related_action, from_uri, to_uri) values (?1, 'heard', 'consumed', ?1, ?2)`,
    [alice.address, bob.address],
  );
  const { path } = await alice.nuvra.backupMessages();
  expect(alice.nuvra.state.infoModalMessage).toMatch(/^\d messages? backed up on this device\.$/);
  await alice.nuvra.ExecuteQuery(`delete from messages where msg_id in ('m0', 'm1', 'heard')`);
  await alice.nuvra.ExecuteQuery('delete from contacts where uri = ?', [bob.address]);
  await alice.nuvra.loadNuvraContacts('test', true);
  alice.regainNetwork();
  await alice.registered();

  expect(await alice.nuvra.listMessageBackups()).toMatchObject([{ path }]);
  expect(await alice.nuvra.loadMessageBackup(path!)).toMatchObject({ ok: true, newCount: 2 });
  expect(await alice.nuvra.restoreMessagesFromBackup(path!)).toEqual({ ok: true, added: 2, missing: 0 });
  await expect.poll(() => alice.nuvra.lookupContact(bob.address)?.lastMessage).toBe('late');
  await alice.nuvra._sendWaitingTexts();
  const [message] = await alice.nuvra.getMessages(bob.address);
  expect(message).toMatchObject({ text: 'late', failed: true });
  expect(await bob.nuvra.getMessages(alice.address)).toMatchObject([{ text: 'Hello' }]);
});

test('a backup brings back neither what its writer has taken back nor earlier versions of edited texts, also on a new phone', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  const texts = async ({ nuvra }: Handset): Promise<string[]> =>
    (await nuvra.getMessages(bob.address)).map(({ text }) => text ?? '').toSorted();
  const said = ['Lunch at 12?', 'I take this back', 'Bring a coat'];
  for (const [place, text] of said.entries()) await say(bob, alice.address, text, `m${place}`);
  const answer = { ...written('I do', 'mine'), createdAt: new Date(Date.now() - 60_000) };
  await alice.nuvra.sendMessage(bob.address, { ...answer });
  await expect.poll(() => texts(alice)).toEqual([...said, 'I do'].toSorted());
  const { path } = await alice.nuvra.backupMessages();

  await say(bob, alice.address, 'Lunch at 1?');
  await bob.nuvra.deleteMessage('m0', alice.address, true, false, 'user:edit-resend');
  await bob.nuvra.deleteMessage('m1', alice.address);
  await alice.nuvra.sendMessage(bob.address, { ...answer, _id: 'edited', text: 'I do not' });
  await alice.nuvra.deleteMessage('mine', bob.address, true, false, 'user:edit-resend');
  const left = ['Bring a coat', 'I do not', 'Lunch at 1?'];
  await expect.poll(() => texts(alice)).toEqual(left);
  await expect.poll(() => Object.keys(alice.nuvra.outgoingJournalEntries)).toEqual([]);
  await alice.nuvra.deleteMessage('m2', bob.address, false);
  expect(await alice.nuvra.restoreMessagesFromBackup(path!)).toEqual({ ok: true, added: 1, missing: 0 });
  expect(await texts(alice)).toEqual(left);

  const fresh = await town.signIn('alice', { phone: 'new', isNew: true });
  fresh.nuvra.selectChatContact(bob.address); // opens what came sealed
  await expect.poll(() => fresh.nuvra.state.contactMessages.map(({ text }) => text ?? '').toSorted()).toEqual(left);
  await expect.poll(() => fresh.nuvra.state.journalSyncActive).toBe(false);
  const copy = `${fresh.platform.files.documents}/${path!.split('/').at(-1)!}`;
  await fresh.platform.files.writeText(copy, await alice.platform.files.readText(path!));
  expect(await fresh.nuvra.restoreMessagesFromBackup(copy)).toMatchObject({ ok: true });
  expect(await texts(fresh)).toEqual(left);
});

test('contacts come back also where the server keeps none, and nobody is called restored who is not', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const [carol, mallory] = [addressOf('carol'), addressOf('mallory')];
  const people = [carol, mallory];
  await edit(alice, carol, { displayName: 'Somebody' });
  await alice.nuvra.saveNuvraContact(mallory, null, 'saveIncomingMessage');
  const { path } = await alice.nuvra.backupContacts();
  const { files } = alice.platform;
  const tablet = await town.signIn('alice', { phone: 'tablet' });
  const copy = `${tablet.platform.files.documents}/backup.json`;
  await tablet.platform.files.writeText(copy, await files.readText(path!));
  await expect.poll(() => tablet.nuvra.lookupContact(alice.address)).toBeTruthy(); // who is in the backup, too
  const full = `create temp trigger full before insert on contacts begin select raise(abort, 'No space left'); end`;
  await tablet.nuvra.ExecuteQuery(full);
  const isHere = (address: string): boolean => tablet.nuvra.lookupContact(address) !== null;
  expect(await tablet.nuvra.importContactsFromBackup(copy)).toMatchObject({
    ok: false,
    added: 0,
    error: '2 contacts could not be stored.',
  });
  await tablet.nuvra.ExecuteQuery('drop trigger full');
  expect(await tablet.nuvra.importContactsFromBackup(copy)).toEqual({ ok: true, added: 2, missing: 0 });
  await tablet.nuvra.hardDeleteContacts([carol]);
  expect(await tablet.nuvra.importContactsFromBackup(copy)).toEqual({ ok: true, added: 1, missing: 0 });
  await tablet.reopen();
  await tablet.registered();
  await expect.poll(() => people.map(isHere)).toEqual([true, true]);
  const isStranger = (one: string): boolean => !!tablet.nuvra.lookupContact(one)?.localProperties?.isStranger;
  expect(people.map(isStranger)).toEqual([false, true]);
});

test('who has written to a new phone before the backup comes is known, named or blocked there as before', async () => {
  const town = await openTown();
  const [alice, carol] = [await town.signIn('alice', { phone: 'old' }), await town.signIn('carol')];
  const [mallory, spammer] = [await stranger(town, 'mallory@beta.test'), await stranger(town, 'spam@beta.test')];
  const dad = await stranger(town, '0612345678@alpha.test');
  const mobile = await stranger(town, '+31633333333@alpha.test');
  const [dora, former] = [addressOf('dora'), 'ex@alpha.test'];
  const writers = [carol.address, mallory.account, spammer.account, dad.account];
  const dialsFromHome = ({ nuvra }: Handset): unknown => nuvra.setAccountSetting('pstn.replaceLeadingZero', '+31');
  await dialsFromHome(alice);
  await edit(alice, '0612345678', { displayName: 'Dad' });
  await edit(alice, carol.address, { displayName: 'Aunt', tags: ['favorite'], uris: ['+31201234567'] }); // who gets no answer
  await edit(alice, 'erin@alpha.test', { displayName: 'Grandma', uris: ['+31633333333'] }); // who writes only from there
  await say(alice, dora, 'Hello');
  await edit(alice, dora, { tags: ['favorite'] }); // whom alice has never named
  await edit(alice, former, { displayName: 'Ex', tags: ['favorite', 'caregiver'] });
  await alice.nuvra.softDeleteContacts([former]);
  await say(carol, alice.address, 'Hello');
  for (const one of [mallory, spammer, dad, mobile]) await one.say('alice', 'Hi');
  await expect.poll(() => writers.every((address) => alice.nuvra.lookupContact(address))).toBe(true);
  alice.nuvra.toggleBlocked(alice.nuvra.lookupContact(spammer.account)!);
  await expect.poll(() => alice.nuvra._refusalOf(spammer.account)).toBe('blocked');
  await alice.nuvra._contactTurns.settled();
  const { path } = await alice.nuvra.backupContacts();

  const fresh = await town.signIn('alice', { isNew: true });
  await dialsFromHome(fresh);
  await fresh.nuvra.toggleRejectNonContacts();
  const refusals = (): unknown[] => writers.map((address) => fresh.nuvra._refusalOf(address));
  await expect
    .poll(() => [...writers, mobile.account, dora].every((address) => fresh.nuvra.lookupContact(address)))
    .toBe(true);
  expect(refusals()).toEqual(Array(4).fill('not a contact'));
  fresh.nuvra.applyPushDisplayName(mobile.account, 'Els'); // not by the user
  const copy = `${fresh.platform.files.documents}/backup.json`;
  await fresh.platform.files.writeText(copy, await alice.platform.files.readText(path!));
  expect(await fresh.nuvra.importContactsFromBackup(copy)).toMatchObject({ ok: true });
  expect(refusals()).toEqual([null, 'not a contact', 'blocked', null]);
  expect(fresh.nuvra.lookupContact(carol.address)).toMatchObject({ name: 'Aunt', tags: ['messages', 'favorite'] });
  expect([fresh.nuvra._refusalOf(former), tagsOf(fresh, former)]).toEqual(['not a contact', []]);
  expect(fresh.nuvra.lookupContact('+31201234567')?.name).toBe('Aunt');
  expect(fresh.nuvra.lookupContact('erin@alpha.test')?.name).toBe('Grandma');
  expect(tagsOf(fresh, dora)).toContain('favorite');

  fresh.nuvra.toggleBlocked(fresh.nuvra.lookupContact(spammer.account)!);
  await say(fresh, spammer.account, 'That was a mistake');
  await fresh.nuvra._contactTurns.settled();
  expect(await fresh.nuvra.importContactsFromBackup(copy)).toEqual({ ok: true, added: 0, missing: 0 });
  expect(fresh.nuvra._refusalOf(spammer.account)).toBeNull();
});

test('a backup takes back nothing that its user has decided since, here or on a new phone', async () => {
  const town = await openTown({ addressBook: true });
  const alice = await town.signIn('alice', { phone: 'old' });
  await settled(alice);
  const [carol, neighbour, number] = [addressOf('carol'), addressOf('bob'), '+31201234567'];
  await edit(alice, carol, { displayName: 'Plumber', tags: ['favorite', 'caregiver'] });
  await alice.nuvra.saveNuvraContact(neighbour, null, 'saveIncomingMessage');
  await edit(alice, neighbour, { tags: ['blocked'], uris: [number] });
  await settled(alice);
  const { path } = await alice.nuvra.backupContacts();
  await edit(alice, carol, { displayName: '', tags: [] });
  await edit(alice, neighbour, { uri: number, uris: [], tags: [] }); // who has left that account
  await settled(alice);

  const fresh = await town.signIn('alice', { isNew: true });
  await settled(fresh);
  const copy = `${fresh.platform.files.documents}/backup.json`;
  await fresh.platform.files.writeText(copy, await alice.platform.files.readText(path!));
  for (const [phone, backup] of [[alice, path!] as const, [fresh, copy] as const]) {
    expect(await phone.nuvra.importContactsFromBackup(backup)).toEqual({ ok: true, added: 0, missing: 0 });
    expect([carol, number].map((address) => tagsOf(phone, address))).toEqual([[], []]);
  }
});

test('without a line, whom the server can not take is missing, and can be restored again', async () => {
  const town = await openTown({ addressBook: true });
  const alice = await town.signIn('alice');
  await settled(alice);
  const carol = addressOf('carol');
  await edit(alice, carol, { displayName: 'Carol' });
  await settled(alice);
  const { path } = await alice.nuvra.backupContacts();
  await alice.nuvra.hardDeleteContacts([carol]);
  await settled(alice);
  alice.loseNetwork();
  await expect.poll(() => alice.nuvra.state.connection?.state).not.toBe('ready');
  expect(await alice.nuvra.importContactsFromBackup(path!)).toMatchObject({ error: '1 contact could not be stored.' });
  alice.regainNetwork();
  await alice.registered();
  await settled(alice);
  expect(await alice.nuvra.importContactsFromBackup(path!)).toEqual({ ok: true, added: 1, missing: 0 });
});

test('a backup brings back whoever was deleted since, and nobody who was deleted before', async () => {
  const town = await openTown({ addressBook: true });
  const alice = await town.signIn('alice');
  await settled(alice);
  const [carol, dora] = [addressOf('carol'), addressOf('dora')];
  const rights = { tags: ['altos', 'favorite', 'caregiver'], localProperties: { caregiver: true } };
  await edit(alice, carol, { displayName: 'Carol King', organization: 'Choir', ...rights });
  await edit(alice, dora, { displayName: 'Dora' });
  const sharing = [carol, (await edit(alice, 'erin@alpha.test', { displayName: 'Erin Brown' })).uri];
  for (const address of sharing) {
    const { id } = alice.nuvra.lookupContact(address)!;
    await alice.nuvra.changeContact(id, () => ({ uris: ['+31201234567'] }), 'editContact');
  }
  await settled(alice);
  await alice.nuvra.hardDeleteContacts([dora]);
  const { path } = await alice.nuvra.backupContacts();
  await alice.nuvra.hardDeleteContacts([carol]);
  await settled(alice);

  expect(await alice.nuvra.listContactBackups()).toMatchObject([{ path, newCount: 1 }]);
  expect(await alice.nuvra.importContactsFromBackup(path!)).toEqual({ ok: true, added: 1, missing: 0 });
  // A new phone finds them there, before this one starts again.
  const { groups } = await town.server.controls.bookOf(addressOf('alice'));
  const { remote_id } = alice.nuvra.lookupContact(carol)!;
  expect(groups.find(({ name }) => name === 'Altos')?.contacts).toEqual([remote_id]);
  await alice.reopen();
  await alice.registered();
  await settled(alice);
  expect(alice.nuvra.lookupContact(carol)).toMatchObject({
    name: 'Carol King',
    organization: 'Choir',
    deletedTimestamp: null,
    // May call where only contacts may, keeps that name, and still helps.
    localProperties: { caregiver: true, isStranger: false, named: true },
  });
  expect(alice.nuvra.lookupContact(dora)).toBeNull();
  expect(await alice.nuvra.listContactBackups()).toMatchObject([{ newCount: 0 }]);
});
