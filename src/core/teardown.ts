import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import { tellActiveChat } from './nativeModules';
import { operations } from './operations';
import { darkMode } from './ui/darkMode';

export const teardown = operations({
  /** Gives back everything that the root has opened. */
  _tearDown(): void {
    timestampedLog('[app] will unmount');
    this._end();
    this._closePushAcceptGate('app_unmount');
    if (phone.device.os === 'android') tellActiveChat(null);
    this.resetGoToReadyTimer();
    this.callKeeper = null;
    this.closeConnection();
    this._loaded = false;
    this.app.owned.release();
    darkMode.cleanup();
    void this.closeSQL();
  },
});
