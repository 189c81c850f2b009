import type { PermissionAnswer } from '../../src/platform/permissions';
import type { Permissions } from '../../src/platform/permissions';
import type { PhoneBook, PhoneBookCard } from '../../src/platform/phoneBook';

const asBookAnswer = (answer: PermissionAnswer): 'authorized' | 'denied' | 'undefined' =>
  answer === 'granted' || answer === 'limited' ? 'authorized' : answer === 'denied' ? 'undefined' : 'denied';

export const phoneBookOf = (cards: PhoneBookCard[], permissions: Permissions): PhoneBook => ({
  permission: async () => asBookAnswer(await permissions.check('contacts')),
  requestPermission: async () => asBookAnswer(await permissions.request('contacts')),
  async all() {
    if (asBookAnswer(await permissions.check('contacts')) !== 'authorized') throw new Error('Permission denied');
    return cards;
  },
  newContact: async () => undefined,
});
