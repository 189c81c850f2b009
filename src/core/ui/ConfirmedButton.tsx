import { type ReactElement, useState } from 'react';
import { DialogButton, type DialogButtonProps } from './DialogButton';

export interface ConfirmedButtonProps extends Omit<DialogButtonProps, 'label' | 'onPress'> {
  /** What it says before each tap. Only the last tap counts. */
  labels: readonly string[];
  onConfirm(): void;
}

/** For what can't be taken back. Once tapped, it is filled in red. */
export function ConfirmedButton({
  labels,
  onConfirm,
  mode,
  destructive,
  ...button
}: ConfirmedButtonProps): ReactElement {
  const [taps, setTaps] = useState(0);
  const isArmed = taps > 0;
  const tap = (): void => {
    const isLast = taps + 1 === labels.length;
    setTaps(isLast ? 0 : taps + 1);
    if (isLast) onConfirm();
  };
  return (
    <DialogButton
      {...button}
      mode={isArmed ? 'contained' : mode}
      destructive={isArmed || destructive}
      label={labels[taps]!}
      onPress={tap}
    />
  );
}
