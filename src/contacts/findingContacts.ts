import { operations } from '../core/operations';
import type { NavigationItems } from '../core/screenState';
import { timestampedLog } from '../foundation/log';
import type { Contact } from './contact';

/** Which of the home screen's categories have anything to show. */
export function navigationItems(contacts: readonly Contact[], now: Date): NavigationItems {
  const midnight = (daysAgo: number): Date => new Date(now.getFullYear(), now.getMonth(), now.getDate() - daysAgo);
  const [today, recent] = [midnight(0), midnight(2)];
  return {
    today: contacts.some(({ timestamp }) => timestamp > today),
    recent: contacts.some(({ timestamp }) => timestamp > recent),
    conference: contacts.some(({ conference, tags }) => conference || tags.includes('conference')),
  };
}

/** The ways to somebody in the list of contacts: the search, the scanner, and the categories. */
export const findingContacts = operations({
  toggleSearchContacts(): void {
    const searchContacts = !this.state.searchContacts;
    this.setState({ searchContacts });
    if (searchContacts) return void this.loadPhoneAddressBook();
    this.exitContactSelectMode();
    this.setState({ showQRCodeScanner: false });
  },

  /** At home, what the scanner reads goes into the contact search, so that is open as well. */
  toggleQRCodeScanner(): void {
    timestampedLog('[app] Toggle QR code scanner');
    this.setState({ showQRCodeScanner: !this.state.showQRCodeScanner });
    if (this.currentRoute !== '/login' && !this.state.searchContacts) this.toggleSearchContacts();
  },

  /** Nothing was read: the search that came with the scanner goes with it. */
  cancelQRCodeScanner(): void {
    if (this.state.searchContacts) this.toggleSearchContacts();
    else this.toggleQRCodeScanner();
  },

  filterHistory(filter: string | null): void {
    this.setState({ historyFilter: filter });
  },

  refreshNavigationItems(): void {
    const items = navigationItems(this.state.allContacts, new Date());
    const { conference, recent, today } = this.state.navigationItems;
    if (items.conference !== conference || items.recent !== recent || items.today !== today)
      this.setState({ navigationItems: items });
  },
});
