import { Component, type ReactNode } from 'react';
import { addOperations, bindMethods, type None, type Together, type Twice } from '../../../foundation/assemble';
import { phone } from '../../../platform/phone';
import { answering } from './answering';
import type { CallProps } from './CallProps';
import { callEvents } from './callEvents';
import { cameraPrompt } from './cameraPrompt';
import { type ControllerState, firstControllerState } from './controllerState';
import { drawing } from './drawing';
import { controllerFields } from './fields';
import { placing } from './placing';
import { videoUpgrade } from './videoUpgrade';

const groups = [answering, callEvents, cameraPrompt, drawing, placing, videoUpgrade] as const;
export type DefinedTwice = None<Twice<typeof groups>>;

export interface Call extends Together<typeof groups>, ReturnType<typeof controllerFields> {}

/**
 * Runs one call between two people from the side of its screens: places or answers it, follows it, and shows the screen
 * that fits. It may be built anew while the call goes on, so what must happen only once is noted on the call.
 */
export class Call extends Component<CallProps, ControllerState> {
  override state: ControllerState;

  constructor(props: CallProps) {
    super(props);
    Object.assign(this, controllerFields(props));
    bindMethods(this, Component);
    this.state = firstControllerState(props);
  }

  override componentDidMount(): void {
    const { call } = this;
    if (call) this._attach(call);
    else this._placeWhenReady();
    this._muteCameraForIncomingPrompt();
    this.mediaPlaying();
    this.owned.add(
      phone.events.on<{ callId: string }>('nuvraScreenShareRequested', ({ callId }) => {
        if (callId === this.call?.id) this._showVideoForShare();
      }),
    );
    if (call?._nuvraPendingScreenShareStart) this._showVideoForShare();
  }

  override componentDidUpdate(before: CallProps): void {
    this._followProperties(before);
  }

  override componentWillUnmount(): void {
    this._cameraFor = null;
    this._closeUpgrade();
    this._detach?.();
    this.owned.release();
  }

  override render(): ReactNode {
    return this._draw();
  }
}
addOperations(Call, groups);
