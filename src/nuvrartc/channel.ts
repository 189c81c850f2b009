/** Beginnings of the channels that print, such as "nuvrartc:Conference". Empty in the product: add some to hunt a fault. */
export const shownChannels = new Set<string>();

export const channel =
  (name: string) =>
  (format: string, ...values: unknown[]): void => {
    if ([...shownChannels].some((start) => name.startsWith(start))) console.info(`${name} ${format}`, ...values);
  };
