let open = 0;

/** So that nobody asks the user anything over what they are doing. */
export const isDialogOpen = (): boolean => open > 0;

/** Answers what to call when it closes. */
export function dialogOpened(): () => void {
  open += 1;
  return () => void (open -= 1);
}
