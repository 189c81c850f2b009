import type { ReactNode } from 'react';
import { NavigationBar } from '../../screens/home/NavigationBar';
import { ReadyBox } from '../../screens/home/ReadyBox';
import { LocationSharingContext } from '../../screens/location/LocationSharingContext';
import { operations } from '../operations';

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
