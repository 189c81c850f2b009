import { forwarding } from './forwarding';
import type { MediaRelay } from './Media';

export const relay: MediaRelay = forwarding;
