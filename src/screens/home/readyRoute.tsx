import type { ReactNode } from 'react';
import { NavigationBar } from '../bar/NavigationBar';
import { ReadyBox } from './ReadyBox';
import { LocationSharingContext } from '../location/LocationSharingContext';
import { operations } from '../../core/operations';

export const readyRoute = operations({
  /** The home screen, with the bar above it unless a viewer fills the screen. */
  ready(): ReactNode {
    return (
      <>
        {this.state.fullScreen ? null : <NavigationBar ref={this.navigationBarRef} {...this._barProperties()} />}
        <LocationSharingContext value={this._locationEngine}>
          <ReadyBox {...this._homeProperties()} />
        </LocationSharingContext>
        {this._drawRequests()}
      </>
    );
  },
});
