import { beforeEach, expect, test } from 'vitest';
import { PushedPhone } from '../../test/PushedPhone';
import type { IncomingCallAction } from '../../src/platform/modules';

const ALICE = 'alice@alpha.test';

let bob: PushedPhone;
beforeEach(async () => {
  bob = await PushedPhone.of();
});

test.each<[why: string, tags: string | null, privacy: object, outcome: string]>([
  ['a friend', 'calls', {}, 'Ally rings'],
  ['somebody blocked', 'blocked', {}, 'nothing'],
  ['a stranger', null, {}, 'Alice de Vries rings'],
  ['a stranger, where only contacts may call', null, { rejectNonContacts: true }, 'nothing'],
  ['a friend while the bell is off', '', { dnd: true }, 'Missed call, From Ally (Do Not Disturb)'],
  ['a friend who may always call', 'bypassdnd', { dnd: true }, 'Ally rings'],
  ['a friend after a set-up that was cut short', '', { dnd: true, dndSetupOwned: true }, 'Ally rings'],
  ['a muted friend', 'muted', {}, 'Missed call, From Ally (Do Not Disturb)'],
])('while the app is closed, %s calls', async (_why, tags, privacy, outcome) => {
  if (tags !== null) await bob.know('Ally', 'alice@beta.test', tags, ALICE); // known by another address too
  await bob.store('update accounts set settings = ?', JSON.stringify({ privacy }));
  await bob.call();
  expect(bob.outcome).toBe(outcome);
  expect(bob.run).toBeNull();
});

test.each<[who: string, caller: string, blocked: string | null, outcome: string]>([
  ['the number of a friend', '0031612345678@alpha.test', null, 'Dave, active'],
  ['whoever has it for a user name elsewhere', '0031612345678@beta.test', null, 'Dave, ringing'],
  ['the same while the friend is blocked', '0031612345678@beta.test', 'Dave', 'nothing'],
  ['the same when they are blocked themselves', '0031612345678@beta.test', 'Impostor', 'nothing'],
])('while the app is closed, %s calls', async (_who, caller, blocked, outcome) => {
  await bob.know('Dave', 'dave@alpha.test', 'calls', '+31612345678');
  await bob.store(`update contacts set local_properties = '{"autoanswer":true}'`);
  if (blocked === 'Impostor') await bob.know('Impostor', caller, '');
  await bob.store(`update contacts set tags = 'blocked' where name = ?`, blocked);
  await bob.call(caller);
  const [card] = bob.view.calls;
  expect(card ? `${card.name}, ${card.state}` : 'nothing').toBe(outcome);
});

test('while the app is closed, a stranger who has written does not ring where only contacts may call', async () => {
  await bob.know('Alice de Vries', ALICE, 'messages');
  await bob.store(`update accounts set settings = '{"privacy":{"rejectNonContacts":true}}'`);
  await bob.store(`update contacts set local_properties = '{"isStranger":true}'`);
  await bob.call();
  expect(bob.outcome).toBe('nothing');
});

test('a domain can be blocked, and a call for another account does not ring', async () => {
  await bob.know('All of beta', '@beta.test', 'blocked');
  await bob.call('dora@beta.test');
  await bob.call(ALICE, { account: 'carol@alpha.test', to_uri: 'carol@alpha.test' });
  expect(bob.outcome).toBe('nothing');
});

test("the phone's own do-not-disturb lets through whom its settings name", async () => {
  await bob.know('Ally', ALICE, 'calls');
  const { saveCard, setDoNotDisturb } = bob.body.controls;
  setDoNotDisturb({ isOn: true, calls: 'starred', isAppTrusted: true });
  await bob.call();
  expect(bob.outcome).toBe('Missed call, From Ally (system Do Not Disturb)');

  await bob.know('Caro', 'carol@alpha.test', 'bypassdnd');
  await bob.call('carol@alpha.test', { 'session-id': 'u2' });
  expect(bob.outcome).toBe('Caro rings silently');
  await bob.push({ event: 'cancel', 'session-id': 'u2' });

  const { recordID } = bob.view.phoneBook.find(({ givenName }) => givenName === 'Carol')!;
  await saveCard({ recordID, isStarred: true });
  await bob.call('carol@alpha.test', { 'session-id': 'u3' });
  expect(bob.outcome).toBe('Caro rings');
});

test('an accept starts the app above the lock screen, and tells it once; leaving it shows the lock', async () => {
  bob.body.controls.lock();
  await bob.call(ALICE, { 'media-type': 'video' });
  bob.body.controls.answerCall('u1', 'audio');
  const { keyValue, modules } = bob.run!.phone;
  expect(bob.view).toMatchObject({ isLocked: true, isAboveLock: true, appState: 'active', callTone: null });
  const accepted: Partial<IncomingCallAction> = {
    action: 'ACTION_ACCEPT_AUDIO',
    callUUID: 'u1',
    fromUri: ALICE,
    phoneLocked: true,
  };
  expect(await modules.CallEventModule!.getLastCallEvent()).toMatchObject(accepted);
  expect(await modules.CallEventModule!.getLastCallEvent()).toBeNull();
  expect(JSON.parse((await keyValue.get('pendingAction:u1'))!)).toMatchObject({ choice: 'accept_audio' });
  modules.NuvraBridge!.minimizeApp();
  expect(bob.view).toMatchObject({ isAboveLock: false, appState: 'background' });
});

test('a decline starts the app unseen', async () => {
  bob.body.controls.lock();
  await bob.call();
  bob.body.controls.endCall('u1');
  expect(bob.view).toMatchObject({ isAboveLock: false, appState: 'background', place: 'background', calls: [] });
  const event = await bob.run!.phone.modules.CallEventModule!.getLastCallEvent();
  expect(event).toMatchObject({ action: 'ACTION_REJECT_CALL' });
  bob.body.controls.unlock();
  bob.body.controls.openApp();
  expect(bob.view.appState).toBe('active');
});

test('a running app hears of a call at once, and of what is pressed on its card', async () => {
  bob.start();
  const messages: unknown[] = [];
  bob.run!.phone.push.onMessage(({ data }) => messages.push(data.event));
  await bob.call();
  expect(bob.heard).toEqual([]); // it is not ready yet
  bob.run!.phone.modules.CallEventModule!.markRNready();
  bob.body.controls.answerCall('u1');
  expect(bob.heard).toMatchObject([
    ['IncomingCallPrep', { callUUID: 'u1', event: 'incoming_session' }],
    ['IncomingCallAction', { action: 'ACTION_ACCEPT_AUDIO' }],
  ]);
  expect(messages).toEqual(['incoming_session']);
});

test('a call that is over never rings, whatever comes first', async () => {
  await bob.push({ event: 'cancel', 'session-id': 'u1' });
  await bob.call();
  expect(bob.outcome).toBe('nothing');
  bob.start();
  bob.run!.phone.callScreen.rejectCall('u2'); // the app has refused it before the push was here
  await bob.call(ALICE, { 'session-id': 'u2' });
  await bob.call(ALICE, { 'session-id': 'u3' });
  bob.body.controls.endCall('u3');
  await bob.call(ALICE, { 'session-id': 'u3' });
  expect(bob.outcome).toBe('nothing');
});

test('messages leave one notice for each sender; a tap opens the app with the last one', async () => {
  await bob.know('Ally', ALICE, '');
  await bob.know('Mallory', 'mallory@alpha.test', 'blocked');
  await bob.write(ALICE, 'm1');
  await bob.write(ALICE, 'm2');
  await bob.write(ALICE, 'm2');
  await bob.write('mallory@alpha.test', 'm3');
  expect(bob.view.notifications).toMatchObject([{ title: 'New message', body: 'From Ally' }]);
  expect(bob.view.badge).toBe(2);
  bob.body.controls.tapNotification(bob.view.notifications[0]!.id);
  const { app, keyValue, modules, push } = bob.run!.phone;
  expect(await app.launchUrl()).toBe(`nuvra://message/incoming/${ALICE}`);
  expect(modules.NuvraBridge!.consumeLaunchMessageUri()).toBe(`nuvra://message/incoming/${ALICE}`);
  expect(modules.NuvraBridge!.consumeLaunchMessageUri()).toBeNull();
  expect((await push.launchMessage())?.data.message_id).toBe('m2');
  expect(JSON.parse((await keyValue.get('incomingMessage'))!)).toMatchObject({ message_id: 'm2' });
  expect(await modules.UnreadModule!.getAllUnread()).toEqual({ [ALICE]: 2 });
});

test.each(['android', 'ios'] as const)('on %s, a long text in several parts is one message', async (os) => {
  bob = await PushedPhone.of({ os });
  await bob.write(ALICE, crypto.randomUUID());
  for (const part of ['00c0ffee00c0ffee', '1234567890abcdef']) await bob.write(ALICE, part);
  expect(bob.view.badge).toBe(1);
  await bob.write('carol@alpha.test', '2234567890abcdef'); // some clients name the first part so as well
  expect(bob.view.badge).toBe(2);
});

test.each([
  ['is answered untouched', false, 'incoming_session', 'active'],
  ['rings during another call', true, 'incoming_session', 'ringing'],
  ['rings when it leads into a room', false, 'incoming_conference_request', 'ringing'],
])('a call that an iPhone may answer by itself %s', async (_, isBusy, event, state) => {
  bob = await PushedPhone.of({ os: 'ios' });
  await bob.know('Ally', ALICE, '');
  await bob.store(`update contacts set local_properties = '{"autoanswer":true}'`);
  await bob.store(`update accounts set settings = '{"account":{"autoAnswerMode":true}}'`);
  bob.start();
  const { callScreen } = bob.run!.phone;
  if (isBusy) callScreen.startCall('u0', 'carol@alpha.test', 'Carol', 'email', false);
  await bob.call(ALICE, { event });
  callScreen.displayIncoming('u1', ALICE, 'Ally', 'email', false);
  expect(bob.view.calls.find(({ uuid }) => uuid === 'u1')?.state).toBe(state);
});

test('the chat before the eyes of the user needs no notice; another one comes as an event when it is tapped', async () => {
  bob.start();
  const { NuvraBridge } = bob.run!.phone.modules;
  NuvraBridge!.setAppActive(true);
  NuvraBridge!.setActiveChat(ALICE);
  await bob.write();
  expect(bob.outcome).toBe('nothing');
  NuvraBridge!.setActiveChat('carol@alpha.test');
  await bob.write(ALICE, 'm2');
  bob.body.controls.tapNotification(bob.view.notifications[0]!.id);
  expect(bob.heard).toMatchObject([['notificationTapped', { fromUri: ALICE, id: 'm2', content: 'hello' }]]);
});

test('nothing is told without permission, but it rings', async () => {
  bob.body.controls.setPermission('notifications', 'blocked');
  await bob.write();
  await bob.call();
  expect(bob.view.notifications).toEqual([]);
  expect(bob.outcome).toBe('Alice de Vries rings');
});

test('an iPhone starts the app unseen for a call, which finds the push there', async () => {
  bob = await PushedPhone.of({ os: 'ios' });
  bob.body.controls.lock();
  await bob.call();
  const { callScreen, push } = bob.run!.phone;
  expect([push.wokenByPush(), bob.view.appState, bob.view.calls]).toEqual([true, 'background', []]);
  const heard: unknown[] = [];
  push.onMessage(({ data }) => heard.push(data['session-id']));
  await expect.poll(() => heard).toEqual(['u1']);
  push.handled('u1');
  expect(push.wokenByPush()).toBe(false);
  callScreen.displayIncoming('u1', ALICE, 'Ally', 'email', false);
  expect(bob.outcome).toBe('Ally rings');
});

test('an iPhone names and silences senders as the app has told it', async () => {
  bob = await PushedPhone.of({ os: 'ios' });
  await bob.know('Caro', 'carol@beta.test', 'bypassdnd', 'carol@alpha.test');
  bob.start();
  const { APNSTokenModule } = bob.run!.phone.modules;
  APNSTokenModule!.syncContactDisplayNames({ [ALICE]: 'Alice de Vries', 'carol@beta.test': 'Caro' });
  APNSTokenModule!.syncContactBypassDnd(['carol@beta.test']);
  APNSTokenModule!.setAppDnd(true);
  bob.run!.end();
  await bob.write('carol@alpha.test', 'm0'); // from another address of hers
  expect(bob.view.notifications).toMatchObject([{ body: 'From Caro' }]);
  expect(bob.view.notifications[0]!.isSilent).toBeFalsy();
  bob.body.controls.dismissNotification(bob.view.notifications[0]!.id);
  await bob.write();
  expect(bob.view.notifications).toMatchObject([{ body: 'From Alice de Vries', isSilent: true }]);
  bob.body.controls.tapNotification(bob.view.notifications[0]!.id);
  const { APNSTokenModule: next } = bob.run!.phone.modules;
  expect(await next!.getInitialNotification()).toMatchObject({ data: { event: 'message', from_uri: ALICE } });
  expect(await next!.getInitialNotification()).toBeNull();
});
