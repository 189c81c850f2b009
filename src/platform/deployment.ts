/**
 * Where this build of the app finds its service before it has a configuration, like the managed settings that a company
 * gives to its phones. Addresses are without a final slash.
 */
export interface Deployment {
  /** The domain added to bare user names, "alpha.test". */
  readonly defaultDomain: string;
  readonly conferenceDomain: string;
  /** Serves the first configuration file. */
  readonly configurationServer: string;
  /** The signalling gateway, with "ws://" or "wss://". */
  readonly gateway: string;
  /** The web site of the SIP service: help, enrolment, settings and password pages. */
  readonly serviceSite: string;
  /** For whoever wants to run a server of their own. */
  readonly serverProjectPage: string;
  readonly publicUrl: string;
  readonly deleteAccountUrl: string;
  readonly stunServer: string;
  /** Both with their scheme: a local server has no TLS. */
  readonly dnsResolver: string;
  readonly dnsLookupPage: string;
  readonly billingAddress: string;
  readonly supportAddress: string;
  /** Where the shops of the two systems sell this app. */
  readonly storePages: Readonly<Record<'android' | 'ios', string>>;
  readonly makerSite: string;
  /** For people who don't have the app yet. */
  readonly downloadPage: string;
  /** Serves the pieces of maps. Before its host come "a.", "b." and "c." in turn. */
  readonly mapTiles: string;
}
