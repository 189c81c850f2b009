import { useEffect, useEffectEvent, useReducer } from 'react';
import type { Call } from '../../../nuvrartc/types';
import { phone } from '../../../platform/phone';

/** Told when the screen, or something in the background, has changed what a call sends: {callId, isNewCamera}. */
const MEDIA_CHANGED = 'nuvraCallMediaChanged';

/** What is noted on the call by then. */
const news = [MEDIA_CHANGED, 'nuvraScreenSharingChanged', 'nuvraPeerCapabilities'];

export const tellMediaChanged = ({ id }: Pick<Call, 'id'>, isNewCamera = false): void =>
  void phone.events.emit(MEDIA_CHANGED, { callId: id, isNewCamera });

/** Draws again whenever the call, its streams or its notes say something new. */
export function useCallNews(call: Call | null): void {
  const [, drawAgain] = useReducer((news: number) => news + 1, 0);
  useEffect(() => {
    if (!call) return;
    const heard = (): void => drawAgain();
    call.on('stateChanged', heard);
    call.on('mediaUpdated', heard);
    call.on('streamAdded', heard);
    const following = news.map((event) =>
      phone.events.on<{ callId: string }>(event, ({ callId }) => {
        if (callId === call.id) drawAgain();
      }),
    );
    return () => {
      call.off('stateChanged', heard);
      call.off('mediaUpdated', heard);
      call.off('streamAdded', heard);
      for (const one of following) one.remove();
    };
  }, [call]);
}

/** A device event about this call. */
export function useCallEvent<Payload extends { callId: string }>(
  call: Call | null,
  name: string,
  happened: (payload: Payload) => void,
): void {
  const handle = useEffectEvent(happened);
  useEffect(() => {
    const following = phone.events.on<Payload>(name, (payload) => {
      if (call && payload.callId === call.id) handle(payload);
    });
    return () => following.remove();
  }, [call, name]);
}
