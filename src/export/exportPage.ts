import logo from '../app/assets/images/logo.svg?raw';
import page from './page.html?raw';

/** One file without a reference to any other: the network of the phone may have no way out. */
export const PAGE = page.replace('%LOGO%', `data:image/svg+xml,${encodeURIComponent(logo)}`);
