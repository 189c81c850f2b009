import { expect, test } from 'vitest';
import { mapServices } from '../foundation/mapServices';
import { renderChatHtml, renderChatTxt } from './transcripts';

const LOCATION = 'application/nuvra-location-sharing';
const sealed = '-----BEGIN PGP MESSAGE-----\n\nwcBMA\n-----END PGP MESSAGE-----';
const place = '{"latitude":52.37,"longitude":4.9,"accuracy":5}';

test.each([
  ['a text', 'text/plain', '<b>Lunch</b> & more', '{}', '<b>Lunch</b> & more'],
  ['a place', LOCATION, place, '{}', `📍 ${mapServices.map}?q=52.37,4.9`],
  ['where to meet', LOCATION, `{"value":${place},"destination":{"latitude":1,"longitude":2}}`, '', '?q=52.37,4.9'],
  ['what nobody can open', 'text/plain', sealed, '{}', 'Decryption failed'],
  ['a place that stands for a hidden one', LOCATION, place, '{"privacyDeferred":true}', '📍 Position hidden'],
])('%s can be read in a transcript', (_, content_type, content, metadata, words) => {
  const item = { contact: 'bob@alpha.test', day: '2026-05-03', unix_timestamp: 1, direction: 'incoming', sender: null };
  const items = [{ ...item, content, content_type, category: null, row: { metadata } }];
  const text = new TextDecoder().decode(renderChatTxt('alice@alpha.test', 'bob@alpha.test', '2026-05-03', items));
  expect(text).toContain(words);
  const page = new TextDecoder().decode(renderChatHtml('alice@alpha.test', 'bob@alpha.test', '2026-05-03', items));
  expect(page).toContain(`${words.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;')}</article>`);
});
