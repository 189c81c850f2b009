import { phone } from '../platform/phone';
import { decrypt } from './exportCipher';

export interface Transport {
  fetchJson(address: string): Promise<unknown>;
  fetchBytes(address: string): Promise<Uint8Array>;
}

/** For the console: the key stays out of it. */
const withoutKey = (address: string): string => address.replace(/([?&])token=[^&]*&?/, '$1').replace(/[?&]$/, '');

/** Asks another phone in the same network. With a payload key, only sealed answers count: anybody could send others. */
export function importTransport(encKey: string): Transport {
  async function fetchBytes(address: string): Promise<Uint8Array> {
    const shown = withoutKey(address);
    console.log('[import-net] GET', shown);
    try {
      const headers: Record<string, string> = encKey ? { 'X-Nuvra-Enc': '1' } : {};
      const answer = await phone.http.request(address, { headers, nearby: true });
      const isSealed = Boolean(answer.headers['x-nuvra-enc']);
      console.log('[import-net] ←', answer.status, shown, isSealed ? '(enc)' : '');
      if (answer.status < 200 || answer.status > 299) throw new Error(`HTTP ${answer.status}`);
      if (!encKey) return answer.bytes();
      if (!isSealed) throw new Error('The answer is not sealed');
      return decrypt(encKey, answer.bytes());
    } catch (error) {
      console.log('[import-net] FAILED', shown, '·', (error as Error).message);
      throw error;
    }
  }
  return {
    fetchBytes,
    fetchJson: async (address) => JSON.parse(new TextDecoder().decode(await fetchBytes(address))) as unknown,
  };
}
