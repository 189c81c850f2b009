// jsdom plays no animations, so a dialog that fades out would never be gone: nothing fades for people who want it so.
Object.assign(globalThis, {
  matchMedia: (query: string) => ({
    matches: query.includes('prefers-reduced-motion'),
    addEventListener: () => undefined,
    removeEventListener: () => undefined,
  }),
});
