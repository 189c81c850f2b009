export const appNameRecord = { name: 'Nuvra', displayName: 'Tesmo' } as const;
