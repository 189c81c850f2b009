import type { Nuvra } from '../core/Nuvra';
import { MEDIA_LOST } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import type { Call } from '../nuvrartc/types';
import { MediaLossWatch } from './MediaLossWatch';

type Root = Pick<Nuvra, '_session' | 'hangupCall' | 'state'>;

/**
 * When nothing arrives any more, whoever has called calls again, and the other side can only tell. It goes with the call,
 * not with its screen: both people may be reading their chats.
 */
export function watchForLoss(root: Root, call: Call): void {
  const watch = new MediaLossWatch(call, root._session, () => {
    if (call.direction === 'outgoing') callAgain(root, call);
    else tellLoss(call);
  });
  call.on('stateChanged', (_, state) => {
    if (state === 'terminated') watch.stop();
  });
}

/** Both sides may notice: what was given up already stays so. */
export function callAgain({ hangupCall, state }: Root, call: Call): void {
  if (call.direction === 'outgoing' && call === state.currentCall) hangupCall(call.id, 'outgoing_connection_failed');
}

function tellLoss(call: Call): void {
  call.sendMessage('', MEDIA_LOST, {}, (error) => {
    if (error) timestampedLog('[call] [media-loss] signal failed:', error);
  });
}
