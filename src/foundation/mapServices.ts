/** The public services behind map links. Hosts in lower case. */
export const mapServices = {
  shortLinkHost: 'maps.app.goo.gl',
  olderShortLinkHost: 'goo.gl',
  /** Pages that ask for consent before they show a map. */
  consentHosts: ['consent.google.com', 'consent.youtube.com'],
  /** The cookie of a visitor who has answered that question. */
  consentToken: 'CAESEwgDEgk0ODE3Nzk3MjQaAmVuIAEaBgiA_LyaBg',
  /** Shows the place that the query names as "q". */
  map: 'https://www.google.com/maps',
  /** Opens the map app of an iPhone. */
  iosMap: 'https://maps.apple.com',
  /** Finds the place of an address. */
  geocoder: 'https://nominatim.openstreetmap.org',
} as const;
