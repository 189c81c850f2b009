import { objectSerial } from '../foundation/objectSerial';
import type { NativeModules } from '../platform/modules';
import { phone } from '../platform/phone';
import { operations } from './operations';
import type { NotificationCenter } from './ui/NotificationCenter';

const LOOK_AGAIN_MS = 20;

/** Small services that operations, engines and screens share. */
export const runtime = operations({
  get _notificationCenter(): NotificationCenter | null {
    return this.unmounted ? null : this.notificationCenterRef.current;
  },

  notificationCenter(): NotificationCenter | null {
    return this._notificationCenter;
  },

  postSystemNotification(text: string, options?: { body?: string }): void {
    this._notificationCenter?.postSystemNotification(text, options);
  },

  _showInfo(title?: string, message?: string): void {
    this.setState({ infoModalVisible: true, infoModalTitle: title ?? '', infoModalMessage: message ?? '' });
  },

  isUnmounted(): boolean {
    return this.unmounted;
  },

  /** For what the phone itself keeps of the signed-in account: a root that has ended changes nothing there. */
  get _modules(): Partial<NativeModules> {
    return this.unmounted ? {} : phone.modules;
  },

  /** The connection's number in the log, never the connection itself. */
  getConnection(): number | null {
    return objectSerial(this.state.connection);
  },

  /** Lets everything run that waits already. */
  _yieldToEventLoop(): Promise<void> {
    return this._sleep(0);
  },

  _sleep(ms: number): Promise<void> {
    return new Promise((awake) => void phone.timers.after(ms, awake));
  },

  /** Answers whether it was so in time. */
  async _waitUntil(isSo: () => boolean | Promise<boolean>, withinMs = Number.POSITIVE_INFINITY): Promise<boolean> {
    for (const since = Date.now(); !this.unmounted; await this._sleep(LOOK_AGAIN_MS)) {
      if (await isSo()) return true;
      if (Date.now() - since >= withinMs) break;
    }
    return false;
  },

  onWifi(): void {},
  onMobile(): void {},
});
