import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import type { Call } from '../src/nuvrartc/types';
import { openTown } from './kit';
import { answer, dial, isAtRest, talk } from './kit/calling';
import type { Handset } from './kit/Handset';

/** Opens the report as the note in the chat does, and answers what it says. */
async function reportOf({ nuvra }: Handset, callid: string, uri: string, direction = 'outgoing'): Promise<string> {
  await nuvra.openQosSummary({ callid, uri, direction });
  expect(nuvra.state.showQosSummaryModal).toBe(true);
  return nuvra.state.qosSummaryReport;
}

test('a report sets the packets of the whole call against those of the server, on both phones', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob', { os: 'ios' })];
  dial(alice, bob.address);
  await answer(bob);
  await talk(alice, bob);
  const { _callId: callId } = alice.nuvra.state.currentCall as Call;
  alice.nuvra.goBackToHomeFromCall();
  await talk(alice, bob);
  alice.phone.endCall(alice.phone.view().calls[0]!.uuid);
  await isAtRest(alice, bob);

  const alone = await reportOf(alice, callId, bob.address);
  expect(alone).toContain('not possible without server data');
  const sent = Number(/audio │ out │ (\d+)/.exec(alone)![1]);
  const webrtc = { packets_client_to_server: sent - 2, packets_server_to_client: 0 };
  await town.server.controls.setCallSummary(callId, { evaluation: 'OK', evaluation_text: 7, legs: { webrtc } });
  expect(await reportOf(alice, callId, bob.address)).toMatch(new RegExp(`out │ ${sent} +│ ${sent - 2} +│ 2 `));
  const his = await reportOf(bob, callId, alice.address, 'incoming');
  expect(his).toContain(`From      ${alice.address}\nTo        ${bob.address}`);

  // He was still reading when she called again.
  dial(alice, bob.address);
  await answer(bob);
  await talk(alice, bob);
  expect(bob.nuvra.state.showQosSummaryModal).toBe(false);
});

test('a server that never answers is given up, and what was asked for later stays in sight', async () => {
  const alice = await (await openTown()).signIn('alice');
  const server = createServer(({ url }, response) => {
    if (!url!.includes('/never')) response.writeHead(404).end();
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.closeAllConnections());
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  alice.nuvra.setState({ qosServerUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}` });

  const first = reportOf(alice, 'never/1', 'bob@alpha.test');
  expect(await reportOf(alice, 'gone', 'bob@alpha.test')).toContain('No QoS data available for this call.');
  const last = reportOf(alice, 'never/2', 'bob@alpha.test');
  await first;
  expect(alice.nuvra.state.qosSummaryCallid).not.toBe('never/1');
  await last;
  expect(alice.nuvra.state.qosSummaryCallid).toBe('never/2');
});
