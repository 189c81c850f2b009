import { createRoot } from 'react-dom/client';
import { browserGround } from '../browser/browserGround';
import { keepDoubleTapsTogether } from '../browser/doubleTaps';
import { provideEmojis } from '../browser/provideEmojis';
import type { PhoneControls } from '../controls';
import type { Realm } from '../lend';
import { type LentFacilities, PhoneBody } from '../PhoneBody';
import { AppFrame } from './AppFrame';
import { drawnFaces } from './drawnFaces';
import { followBrowser } from './followBrowser';
import { loadDeployment } from './loadDeployment';
import { Notice } from './Notice';
import { Page } from './Page';
import { waitForTurn } from './waitForTurn';
import './shell.css';

declare global {
  interface Window {
    /** What the app's page and tests find of the phone. */
    phone: {
      controls: PhoneControls;
      startRun(app: Realm, emit: (name: string, payload?: unknown) => void): LentFacilities;
    };
  }
}

const address = new URLSearchParams(location.search);
const name = address.get('phone') ?? 'alice';
const os = address.get('os') === 'ios' ? 'ios' : 'android';
const apiLevel = Number(address.get('api')) || undefined;
const page = createRoot(document.querySelector('#page')!);
document.title = `${name}'s phone`;

async function switchOn(): Promise<void> {
  await waitForTurn(name, () =>
    page.render(<Notice title={`${name}'s phone is open in another tab`}>Close it there, and it goes on here.</Notice>),
  );
  const [deployment, { ground, ready }] = await Promise.all([loadDeployment(), browserGround(name)]);
  const frame = new AppFrame();
  const body = new PhoneBody(ground, {
    name,
    os,
    ...(apiLevel ? { apiLevel } : {}),
    deployment,
    drawPhotos: drawnFaces,
    launch: () => frame.open(),
  });
  window.phone = { controls: body.controls, startRun: (app, emit) => frame.startRun(body, app, emit) };
  followBrowser(body.controls);
  keepDoubleTapsTogether();
  void provideEmojis();
  page.render(<Page controls={body.controls} frame={frame} />);
  body.controls.openApp();
  await ready;
}

/** The database can't open without a little room, and its worker has no words for that. */
async function isStorageFull(): Promise<boolean> {
  const { quota = 0, usage = 0 } = await navigator.storage.estimate();
  return usage >= quota;
}

switchOn().catch(async (error: Error) => {
  const why = (await isStorageFull())
    ? "This browser's storage is full. Make room, and reload the page."
    : error.message;
  page.render(<Notice title="The phone does not start">{why}</Notice>);
});
