import { afterEach, vi } from 'vitest';

// Files that share a process share neither modules nor what is left on the page.
vi.resetModules();
globalThis.document?.body.replaceChildren();
// Nor a clock: the connections of others would fail on it.
afterEach(() => void vi.useRealTimers());
