/** The development console: the log of the account is for what happened to the user. */
export const phoneConsole = (line: string): void => console.info(line);
