// Plays a scene with four people on the production build, and takes the pictures of the README.
import { randomBytes } from 'node:crypto';
import { chromium } from 'playwright';
import { startServer } from '../server';
import { deploymentFor, servesDeployment, servesGuests } from './deployment';
import { findBrowser } from './findBrowser';
import { servesHelper } from './helper';
import { type Face, filmPerson, pickPhoto } from './pictures/drawings';
import { Phone } from './pictures/Phone';
import { serveBuild } from './serveBuild';
import { giveKeys } from './supportKeys';

const FILM_PICTURES = 90;
const PASSWORD = `${randomBytes(5).toString('hex')}Aa1`;

const face = (look: Face['look'], wall: string, skin: string, hair: string, clothes: string): Face => ({
  look,
  wall,
  skin,
  hair,
  clothes,
});
const people = {
  alice: { name: 'Alice Moreau', face: face('long', '#d8c9b4', '#f0c9a4', '#6d3b22', '#3f6d74') },
  bob: { name: 'Bob Nkemelu', face: face('glasses', '#9fb8b0', '#7d4c31', '#1d1511', '#d08a3a') },
  carol: { name: 'Carol Lind', face: face('bun', '#c3b3cc', '#f3d3b5', '#c98f45', '#8c3f52') },
  dave: { name: 'Dave Jones', face: face('beard', '#a7b7cf', '#dba984', '#3b2a20', '#44546a') },
};
type Name = keyof typeof people;
const names = Object.keys(people) as Name[];
const addressOf = (name: Name): string => `${name}@alpha.test`;

async function forEverybody<Value>(make: (name: Name) => Promise<Value>): Promise<Record<Name, Value>> {
  const made = await Promise.all(names.map(async (name) => [name, await make(name)] as const));
  return Object.fromEntries(made) as Record<Name, Value>;
}

async function film(): Promise<Record<Name, Buffer[]>> {
  const browser = await chromium.launch({ executablePath: findBrowser() });
  const page = await browser.newPage();
  const films = await forEverybody(async (name) => {
    const pictures = await page.evaluate(filmPerson, { face: people[name].face, pictures: FILM_PICTURES });
    return pictures.map((picture) => Buffer.from(picture, 'base64'));
  });
  await browser.close();
  return films;
}

/** Everybody knows everybody by name and by face, and is known by the name of their own contact. */
async function openPhones(films: Record<Name, Buffer[]>): Promise<Record<Name, Phone>> {
  const server = await startServer({ addressBook: true });
  await forEverybody(async (name) => {
    const others = names.filter((other) => other !== name);
    await giveKeys(server, addressOf(name), PASSWORD);
    await server.controls.seedAccount({
      address: addressOf(name),
      password: PASSWORD,
      displayName: people[name].name,
      book: {
        contacts: names.map((one) => ({ id: one, name: people[one].name, uris: [{ uri: addressOf(one) }] })),
        pictures: Object.fromEntries(others.map((other) => [other, films[other][0]!.toString('base64')])),
      },
    });
  });
  const { port } = await serveBuild([servesDeployment(deploymentFor(server)), servesGuests, servesHelper(server.url)]);
  return forEverybody(async (name) => {
    const phone = await Phone.open(`http://127.0.0.1:${port}/?phone=${name}`, Buffer.concat(films[name]));
    await phone.signIn(name, PASSWORD);
    return phone;
  });
}

async function chat(alice: Phone, bob: Phone): Promise<void> {
  await Promise.all([alice.openChat('bob'), bob.openChat('alice')]);
  await bob.write('Hello Alice! How was the lake?');
  await alice.reads('How was the lake?');
  await alice.press('Attach photos or videos');
  await alice.page.evaluate(pickPhoto);
  await alice.app.getByRole('button', { name: 'Discard files' }).waitFor();
  await alice.write('See for yourself');
  await bob.reads('See for yourself');
  await bob.write('Beautiful! Where do we meet?');
  await alice.reads('Where do we meet?');
  await alice.press('Share location');
  await alice.press('I agree and grant location permission');
  await alice.app.getByRole('radio', { name: 'Until stopped' }).click();
  await alice.press('Share location');
  await bob.app.getByRole('group', { name: 'Shared location' }).waitFor();
  await alice.app.getByRole('dialog').waitFor({ state: 'detached' }); // it fades
}

async function callWithVideo(alice: Phone, bob: Phone): Promise<void> {
  await alice.press('Video call');
  await alice.press('Start now');
  await bob.page.getByRole('alertdialog').getByRole('button', { name: 'Answer' }).click();
  await bob.press('Video');
  // The buttons go by themselves, and come back with a touch.
  const hangup = alice.app.getByRole('button', { name: 'Hangup' });
  await hangup.waitFor({ state: 'detached' });
  await alice.app.getByRole('img', { name: 'Video', exact: true }).click({ position: { x: 60, y: 500 } });
  await hangup.waitFor();
}

async function enterRoom(phone: Phone): Promise<void> {
  await phone.press('Menu');
  await phone.app.getByRole('menuitem', { name: 'Join conference...' }).click();
  const field = phone.app.getByLabel('Room name or dial-in number');
  await field.click();
  await field.fill('garden');
  await phone.press('Video');
  await phone.press('Start now');
}

const phones = await openPhones(await film());
const { alice, bob, carol, dave } = phones;
await chat(alice, bob);
await alice.photograph('docs/chat.png');
await callWithVideo(alice, bob);
await alice.photograph('docs/video-call.png');
await alice.press('Hangup');
for (const phone of [alice, bob, carol, dave]) await enterRoom(phone);
for (const { name } of [people.bob, people.carol, people.dave]) await alice.sees(name);
await alice.photograph('docs/room.png');
await Promise.all(Object.values(phones).map((phone) => phone.close()));
process.exit(0);
