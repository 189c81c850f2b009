import { operations } from './operations';

export const startup = operations({
  heartbeat(): void {},
  async checkInstaller(): Promise<'playstore' | 'other' | 'sideloaded'> {
    return 'sideloaded';
  },
});
