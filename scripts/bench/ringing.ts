import { PushedPhone } from '../../test/PushedPhone';
import type { BenchRow } from './BenchRow';

const ROUNDS = 20;

export const ringingRows: BenchRow[] = [
  {
    name: 'from the push to the ringing card, app closed',
    async measure(size) {
      const phone = await PushedPhone.of();
      await phone.store(
        `with recursive people (n) as (select 1 union all select n + 1 from people where n < ?1)
          insert into contacts (account, contact_id, uri, uris, name, tags, public_key)
          select 'bob@alpha.test', 'id' || n, 'person' || n || '@alpha.test',
            'person' || n || '@alpha.test,person' || n || '@beta.test', 'Friend ' || n, 'calls', printf('%.*c', 3000, 'k')
          from people`,
        size,
      );
      let total = 0;
      for (let round = 1; round <= ROUNDS; round += 1) {
        const start = performance.now();
        await phone.call(`person${round}@beta.test`, { 'session-id': `u${round}` });
        total += performance.now() - start;
        if (phone.outcome !== `Friend ${round} rings`) throw new Error(`It does not ring: ${phone.outcome}`);
        await phone.push({ event: 'cancel', 'session-id': `u${round}` });
      }
      return total / ROUNDS;
    },
  },
];
