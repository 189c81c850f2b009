/** People without messages stand below everybody else on a new phone: since nothing happened then, no list shows it. */
export const IMPORT_TIMESTAMP = new Date('2010-04-12T00:00:00Z');
