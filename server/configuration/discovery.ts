import { type Endpoint, HttpError, json } from '../http/visit';

export interface Place {
  /** "http://localhost:5190" */
  url: string;
  /** "ws://localhost:5190/ws" */
  wsServer: string;
}

/** Plays the resolver that is asked for the record "_nuvraserver.DOMAIN", which holds where the configuration is. */
export const resolving =
  (domains: readonly string[], place: () => Place): Endpoint =>
  ({ query }) => {
    const [, domain = ''] = /^_nuvraserver\.(.+)$/.exec(query.get('name')?.toLowerCase() ?? '') ?? [];
    if (query.get('type') !== 'TXT' || !domains.includes(domain)) return json({ Status: 3 });
    return json({ Status: 0, Answer: [{ data: `"${place().url}/nuvra-config.json?domain=${domain}"` }] });
  };

export const configuring =
  ({
    domains,
    place,
    publicUrl,
    addressBook,
  }: {
    domains: readonly string[];
    place: () => Place;
    publicUrl: string | undefined;
    addressBook: boolean;
  }): Endpoint =>
  ({ query }) => {
    const domain = query.get('domain') ?? domains[0];
    if (!domain || !domains.includes(domain)) throw new HttpError(404, 'Unknown domain');
    const { url, wsServer } = place();
    return json({
      wsServer,
      defaultDomain: domain,
      defaultConferenceDomain: `conference.${domain}`,
      iceServers: [],
      enrollmentUrl: `${url}/enrollment?domain=${domain}`,
      serverSettingsUrl: `${url}/settings`,
      passwordRecoveryUrl: `${url}/sip_login_reminder.phtml`,
      testNumbers: [{ uri: `echo@${domain}`, name: 'Echo test' }],
      addressBookServer: addressBook,
      publicUrl: publicUrl ?? url,
      temporaryCallLinks: true,
      qosServerUrl: `${url}/qos`,
      traceURL: `${url}/trace`,
      pstn: { rules: { replacePlus: '00' }, webUrl: `${url}/rates` },
    });
  };
