import type { Plugin } from 'vite';
import { type LocalServer, SUPPORT_ADDRESS } from '../server';
import type { Deployment } from '../src/platform/deployment';

/** The settings of an app that is made for this local server. */
export function deploymentFor({ url, wsServer }: Pick<LocalServer, 'url' | 'wsServer'>): Deployment {
  return {
    defaultDomain: 'alpha.test',
    conferenceDomain: 'conference.alpha.test',
    configurationServer: url,
    gateway: new URL(wsServer).origin,
    serviceSite: url,
    serverProjectPage: `${url}/project`,
    publicUrl: url,
    deleteAccountUrl: `${url}/delete-account`,
    stunServer: 'stun:127.0.0.1:3478',
    dnsResolver: url,
    dnsLookupPage: url,
    billingAddress: 'billing@alpha.test',
    supportAddress: SUPPORT_ADDRESS,
    storePages: { android: `${url}/store`, ios: `${url}/store` },
    makerSite: `${url}/maker`,
    downloadPage: `${url}/download`,
    mapTiles: '', // the page has some
  };
}

/** The page with the phone asks for the settings at this address. */
export const servesDeployment = (deployment: Deployment): Plugin => ({
  name: 'deployment',
  configureServer: ({ middlewares }) => answerDeployment(middlewares, deployment),
  configurePreviewServer: ({ middlewares }) => answerDeployment(middlewares, deployment),
});

/** The page for people who call without the app, under the addresses that are given to them. */
export const servesGuests: Plugin = {
  name: 'guests',
  configureServer: ({ middlewares }) => leadGuests(middlewares),
  configurePreviewServer: ({ middlewares }) => leadGuests(middlewares),
};

function leadGuests(middlewares: {
  use(lead: (request: { url?: string }, response: unknown, next: () => void) => void): unknown;
}): void {
  middlewares.use((request, _response, next) => {
    if (/^\/(call|conference)\//.test(request.url ?? '')) request.url = '/guest.html';
    next();
  });
}

function answerDeployment(middlewares: { use(path: string, answer: Answer): unknown }, deployment: Deployment): void {
  middlewares.use('/deployment.json', (_request, response) => {
    response.setHeader('Content-Type', 'application/json');
    response.end(JSON.stringify(deployment));
  });
}
type Answer = (
  request: unknown,
  response: { setHeader(name: string, value: string): void; end(body: string): void },
) => void;
