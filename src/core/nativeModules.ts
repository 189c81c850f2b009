import { phone } from '../platform/phone';

/** The phone's own modules are told things, not asked: when one fails, the app goes on and the console says why. */
export function tellNative(what: string, tell: () => void): void {
  try {
    tell();
  } catch (error) {
    console.warn(`${what} failed:`, error);
  }
}

/** So that the phone shows no notification for the chat that the user is looking at. */
export const tellActiveChat = (address: string | null): void =>
  tellNative('setActiveChat', () => {
    const { NuvraBridge, SharedDataModule } = phone.modules;
    (NuvraBridge ?? SharedDataModule)?.setActiveChat(address);
  });

export const minimizeApp = (): void => tellNative('minimizeApp', () => phone.modules.NuvraBridge?.minimizeApp());
