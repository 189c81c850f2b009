import { useEffect } from 'react';

let open = 0;

/** So that nobody disturbs what the user is about to choose: with a question, or by hiding what a menu belongs to. */
export const isDialogOpen = (): boolean => open > 0;

/** For dialogs and menus. */
export const useOpenDialog = (isOpen: boolean): void =>
  useEffect(() => {
    if (!isOpen) return;
    open += 1;
    return () => void (open -= 1);
  }, [isOpen]);
