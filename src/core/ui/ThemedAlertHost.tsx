import { type ReactElement, useLayoutEffect, useState } from 'react';
import type { AlertButton } from '../../platform/app';
import { DialogButton } from './DialogButton';
import { MessageDialog } from './MessageDialog';

export type ThemedAlertButton = Partial<AlertButton>;

interface Alert {
  title: string;
  message: string;
  buttons: ThemedAlertButton[];
}

let showOnHost: ((alert: Alert) => void) | null = null;

/** Asks the user from anywhere in the app, in place of any alert on screen. Lost while the root screen isn't there. */
export function showThemedAlert(
  title?: string | number | null,
  message?: string | number | null,
  buttons?: ThemedAlertButton[] | null,
): void {
  showOnHost?.({
    title: `${title ?? ''}`,
    message: `${message ?? ''}`,
    buttons: buttons?.length ? buttons : [{ text: 'OK' }],
  });
}

/** Shows the alerts of the whole app: mounted once, above every screen. */
export function ThemedAlertHost(): ReactElement {
  const [alert, setAlert] = useState<Alert | null>(null);

  // Before the root hears that it is mounted: it may have something to say at once.
  useLayoutEffect(() => {
    showOnHost = setAlert;
    return () => {
      if (showOnHost === setAlert) showOnHost = null;
    };
  }, []);

  const hide = (): void => setAlert(null);
  const press = (button: ThemedAlertButton): void => {
    hide(); // first: the answer may bring the next alert
    try {
      button.onPress?.();
    } catch {}
  };

  return (
    <MessageDialog
      visible={alert !== null}
      title={alert?.title ?? ''}
      message={alert?.message ?? ''}
      onBack={hide}
      buttons={alert?.buttons.map((button, place) => (
        <DialogButton
          key={place}
          compact
          label={button.text || 'OK'}
          mode={button.style === 'cancel' || button.style === 'destructive' ? 'text' : 'contained'}
          {...(button.style === 'destructive' ? { textColor: '#e53935' } : {})}
          onPress={() => press(button)}
        />
      ))}
    />
  );
}
