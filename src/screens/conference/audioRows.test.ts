import { expect, test } from 'vitest';
import type { Participant } from '../../nuvrartc/types';
import { audioRows } from './audioRows';

const seat = (id: string, uri: string, type = 'webrtc'): Participant =>
  ({ id, type, identity: { uri, displayName: '' } }) as Participant;

test('everybody has a row, once: also two who call from the same number', () => {
  const participants = [
    seat('carol', 'carol@alpha.test'),
    seat('bob', 'bob@alpha.test'),
    seat('bob, by telephone too', 'sip:bob@alpha.test;transport=tls', 'sip'),
    seat('reception', 'sip:0205551234@alpha.test', 'sip'),
    seat('workshop', 'sip:0205551234@alpha.test', 'sip'),
    seat('bridge', 'bridge@conference.alpha.test', 'bridge'),
    seat('bridge again', 'bridge@conference.alpha.test', 'bridge'),
  ];
  const joinedAt = new Map([
    ['carol', 1],
    ['bob', 2],
  ]);
  const { bridges, people, telephones } = audioRows({ participants, joinedAt });
  expect([people, telephones, bridges].map((rows) => rows.map(({ id }) => id))).toEqual([
    ['bob', 'carol'],
    ['reception', 'workshop'],
    ['bridge'],
  ]);
});
