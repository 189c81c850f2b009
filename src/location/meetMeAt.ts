import { timestampedLog } from '../foundation/log';
import { type Coordinates, extractQueryAddress, type LocationLink } from '../foundation/mapLinks';
import { geocodeAddress } from './geocoding';
import { sharing } from './sharing';
import { resolveShortLocationUrl } from './shortMapLinks';

/** A contact has sent a link to a place: the user asks them to meet there. */
export const meetingPoints = sharing({
  async meetMeAt(uri: string, link: LocationLink): Promise<void> {
    if (!uri) return;
    if (link.type === 'direct') {
      this._openDialog({ uri, destination: link.coords, destinationStatus: 'resolved' });
      return;
    }
    this._openDialog({ uri, destinationUrl: link.url, destinationStatus: 'resolving' });
    const dialog = this.dialogsOpened;
    const destination = await placeOfLink(link.url);
    if (!this.host.state.shareDialog.show || this.dialogsOpened !== dialog) return;
    if (destination) this._changeDialog({ destination, destinationUrl: null, destinationStatus: 'resolved' });
    else this._changeDialog({ destinationStatus: 'failed' });
  },
});

async function placeOfLink(url: string): Promise<Coordinates | null> {
  try {
    const place = await resolveShortLocationUrl(url);
    if (place) return place;
    const address = extractQueryAddress(url);
    return address ? await geocodeAddress(address) : null;
  } catch (error) {
    timestampedLog('[location] the link leads to no place:', (error as Error).message);
    return null;
  }
}
