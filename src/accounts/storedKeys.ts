/** Keys of the key-value store that belong to one account name it behind their own name: "keyinfo:alice@alpha.test". */
export const isStoredFor =
  (account: string) =>
  (key: string): boolean => {
    const owner = key.slice(key.search(/[.:]/) + 1);
    return owner === account || owner.startsWith(`${account}:`);
  };
