/** Travels with a notification of the app's own, and comes back when it is tapped. */
export type LocalNotificationData = {
  event: string;
  /** The peer. */
  from_uri: string;
  display_name?: string;
  to_uri?: string;
  message_id?: string;
  origin?: string;
  reason?: string;
};

/** Marks what the app itself has posted. */
export const POSTED_BY_APP = 'app';
