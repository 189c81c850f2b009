import type { ReactNode } from 'react';
import { chatOperations } from './chatOperations';

export const chatDialogs = chatOperations({
  /** The message menu and the dialogs that it leads to. */
  renderDialogs(): ReactNode {
    return null;
  },

  /** Stands under the list while it is open. */
  renderEmojiPicker(): ReactNode {
    return null;
  },
});
