import type { KeyValue } from '../../src/platform/keyValue';
import type { NativeModules } from '../../src/platform/modules';
import type { Run } from '../Run';

const KEY = 'nativeLog';
const KEPT = 500;

const twoDigits = (value: number): string => String(value).padStart(2, '0');

/** In the phone's own time, as the app's log has it. */
function lineAt(at: Date, text: string): string {
  const day = [at.getFullYear(), at.getMonth() + 1, at.getDate()].map(twoDigits).join('-');
  const time = [at.getHours(), at.getMinutes(), at.getSeconds()].map(twoDigits).join(':');
  return `${day}T${time}.${String(at.getMilliseconds()).padStart(3, '0')} | INFO | pid=1 | ${text}`;
}

/**
 * What the phone itself notes about the app, also while that is closed; never what a message says. Lines are kept until a
 * run asks for them, and come to it as events from then on.
 */
export class NativeLog {
  private readonly kept: Promise<string[]>;
  private reader: Run | null = null;

  constructor(private readonly memory: KeyValue) {
    this.kept = memory.get(KEY).then((text) => JSON.parse(text ?? '[]') as string[]);
  }

  write(text: string): void {
    const line = lineAt(new Date(), text);
    if (this.reader && !this.reader.over.aborted) return this.reader.emit('NativeLogLine', line);
    void this.kept.then((lines) => {
      lines.push(line);
      lines.splice(0, lines.length - KEPT);
      return this.memory.set(KEY, JSON.stringify(lines));
    });
  }

  module(run: Run): NonNullable<NativeModules['NativeLogger']> {
    return {
      getPersistedLogs: async () => {
        const lines = await this.kept;
        this.reader = run;
        return lines.join('\n');
      },
      acknowledgePersistedLogs: async () => {
        (await this.kept).length = 0;
        await this.memory.remove(KEY);
      },
    };
  }
}
