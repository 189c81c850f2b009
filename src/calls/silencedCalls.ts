import { operations } from '../core/operations';

export const silencedCalls = operations({
  /** Nobody who has this address may disturb now, be it by a call or by an invitation. */
  _isSilenced(address: string): boolean {
    const tags = this.lookupContact(address)?.tags ?? [];
    if (tags.includes('muted')) return true;
    return Boolean(this.state.accountSetting['privacy']?.['dnd']) && !tags.includes('bypassdnd');
  },
});
