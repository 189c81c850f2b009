import { type ReactElement, useLayoutEffect, useState } from 'react';
import { DialogButton } from './DialogButton';
import { MessageDialog } from './MessageDialog';
import { type Alert, alerts, type ThemedAlertButton } from './themedAlert';

/** Shows the alerts of the whole app: mounted once, above every screen. */
export function ThemedAlertHost(): ReactElement {
  const [alert, setAlert] = useState<Alert | null>(null);

  // Before the root hears that it is mounted: it may have something to say at once.
  useLayoutEffect(() => {
    alerts.show = setAlert;
    return () => {
      if (alerts.show === setAlert) alerts.show = null;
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
