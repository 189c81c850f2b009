export interface CallMedia {
  audio?: boolean;
  video?: boolean;
}

/** An address that a link from outside puts into the dial field; each is taken once, by its id. */
export interface DialSignal {
  uri: string;
  /** As the link wrote it. */
  raw: string;
  id: string;
}

/** What the home screen offers at this moment, so that the navigation bar doesn't offer it again. */
export interface SessionButtons {
  callButtons: boolean;
  locationShare: boolean;
}
