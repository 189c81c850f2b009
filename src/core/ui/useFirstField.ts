import { type RefObject, useEffect, useRef } from 'react';
import { TextInput } from 'react-native';
import type { FieldHandle } from './Field';
import { isDialogOpen } from './openDialogs';
import { useBelongings } from './screen';

/** The dialog has faded in by then, and the keyboard comes up under a field that stands still. */
const FOCUS_AFTER_MS = 250;

/**
 * For the field in which typing begins, unless the user was quicker: they write in another one already, or have closed the
 * dialog, which still fades out.
 */
export function useFirstField(): RefObject<FieldHandle | null> {
  const field = useRef<FieldHandle>(null);
  const owned = useBelongings();
  useEffect(() => {
    owned.after(FOCUS_AFTER_MS, () => {
      if (isDialogOpen() && !TextInput.State.currentlyFocusedField()) field.current?.focus();
    });
  }, [owned]);
  return field;
}
