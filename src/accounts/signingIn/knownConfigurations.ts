import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { jsonStore } from '../../foundation/jsonStore';
import { timestampedLog } from '../../foundation/log';
import { recordOf } from '../../foundation/outsideInput';
import type { ConfigurationFile } from './configurationFile';
import { configurationChanges } from './configurationRules';

const TEST_CONTACTS_AFTER_MS = 100;

/** The last good configuration of every domain, for days when the domain does not answer. */
export const knownConfigurations = operations({
  async _loadKnownConfigurations(): Promise<void> {
    const stored = await jsonStore.get('configurations').catch((error: Error) => {
      timestampedLog('[config] the stored configurations are unreadable:', error.message);
    });
    // Without a prototype: the domains in it are what users type.
    this.configurations = Object.assign(Object.create(null), recordOf(stored));
    timestampedLog('[config] cache loaded,', Object.keys(this.configurations).length, 'domains');
  },

  async initWithCachedDomain(domain: string): Promise<boolean> {
    const known = this.configurations[domain];
    if (!known || !this.initConfiguration(JSON.stringify(known), 'cache')) {
      timestampedLog('[config] no cached config for', domain);
      return false;
    }
    timestampedLog('[config] cache applied, ready');
    makeTestContactsSoon(this);
    return true;
  },

  /** False when the file is incomplete; then the former configuration stays. */
  async _useConfiguration(domain: string, file: ConfigurationFile): Promise<boolean> {
    timestampedLog('[config] download ok,', Object.keys(file).length, 'keys received');
    for (const change of configurationChanges(this.configurations[domain] ?? null, file)) {
      timestampedLog('[config]', ...change);
    }
    if (!this.initConfiguration(JSON.stringify(file), 'url')) {
      timestampedLog('[config] initConfiguration rejected the new config');
      return false;
    }
    makeTestContactsSoon(this);
    this.configurations[domain] = file;
    try {
      await jsonStore.set('configuration', file);
      await jsonStore.set('configurations', this.configurations);
      timestampedLog('[config] persisted to cache for', domain);
    } catch (error) {
      timestampedLog('[config] not persisted:', error);
    }
    return true;
  },
});

function makeTestContactsSoon(root: Nuvra): void {
  if (root.state.accountId) root.owned.after(TEST_CONTACTS_AFTER_MS, () => root.createTestNumbers());
}
