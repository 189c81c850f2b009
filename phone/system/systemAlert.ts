import type { AlertButton, SystemAlert } from '../../src/platform/app';
import type { Person } from '../Person';
import type { Run } from '../Run';

const OK: AlertButton[] = [{ text: 'OK' }];

export const systemAlert = (person: Person, run: Run): SystemAlert => ({
  show(title, message, given, { cancelable = false, onDismiss } = {}) {
    const buttons = given.length ? given : OK;
    const drawn = buttons.map(({ text, style = 'default' }) => ({ text, style }));
    void person.ask(run, 'alert', { title, message, buttons: drawn, cancelable }).then((pressed) => {
      try {
        if (pressed === null) onDismiss?.();
        else buttons[pressed]?.onPress?.();
      } catch (error) {
        run.reportError(error);
      }
    });
  },
});
