import type { Endpoint } from './visit';

/** What the app opens in a browser, in a sentence or two: a real provider has its own pages there. */
const pages: Record<string, [title: string, text: string]> = {
  help: ['Help', 'Write to support from the app: open "Logs…" in its menu and press "Send to support".'],
  'privacy.html': [
    'Privacy policy',
    'This server runs on your own computer. What you write is sealed on your phone, and nothing leaves this machine.',
  ],
  'sip_login_reminder.phtml': [
    'Forgotten password',
    'The passwords of this server’s first accounts stand where it was started. Whoever has made one with "Sign Up" and forgotten its password needs a new one: this server sends no mail.',
  ],
  'delete-account': [
    'Delete your account',
    'In the app, open "My account" and choose "Delete account...". That removes it from the phone. Here it stays: its end would have to be confirmed by mail, and this server sends none.',
  ],
  rates: ['Telephone rates', 'Calls to telephones are played by this server, and cost nothing.'],
  project: ['Run a server of your own', 'You are looking at one: "npm start" has started it.'],
  store: ['Update', 'This app is updated with its source code.'],
  maker: ['Who makes it', 'People who like to talk to each other, and to nobody else by accident.'],
  download: ['Get the app', 'On this computer, "npm start" opens phones in your browser.'],
};

const style =
  ':root{color-scheme:light dark;font:17px/1.5 system-ui,Arial,sans-serif}body{max-width:32em;margin:12vh auto;padding:0 20px}';

const page = ([title, text]: [string, string]): string =>
  `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">` +
  `<title>${title}</title><style>${style}</style><h1>${title}</h1><p>${text}</p></html>`;

export const plainPages: [string, Endpoint][] = Object.entries(pages).map(([name, words]) => [
  name,
  () => ({ headers: { 'Content-Type': 'text/html; charset=utf-8' }, body: page(words) }),
]);
