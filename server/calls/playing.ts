import type { CalleeBehaviour } from '../controls/ServerControls';
import type { Call } from './Call';
import type { End } from './End';
import { Echo } from './Echo';

const nothing = (): void => undefined;

/** Somebody who hears it ring, and nothing else. */
const idle: End = {
  offer: nothing,
  change: nothing,
  update: nothing,
  answerUpdate: nothing,
  addCandidates: nothing,
  say: nothing,
};

/** Lets a call reach somebody whom the server plays. */
export function play(call: Call, behaviour: CalleeBehaviour): void {
  if (behaviour === 'echo') return call.ring(new Echo(call));
  if (behaviour === 'ring') return call.ring({ ...idle });
  call.giveUp(behaviour === 'busy' ? '486 Busy Here' : `${behaviour.code} ${behaviour.reason}`);
}
