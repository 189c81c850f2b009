/** Of the address book's move to the server. A higher one makes every device look through it again. */
export const MIGRATION_VERSION = 18;
