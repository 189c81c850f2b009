import { type ReactElement, useState } from 'react';
import { DialogButton, type DialogButtonProps } from '../core/ui/DialogButton';

export interface TwoTapButtonProps extends Pick<DialogButtonProps, 'icon' | 'compact'> {
  label: string;
  /** What the button says once it was tapped. */
  confirmLabel: string;
  /** Filled in red only for the second tap. */
  startsOutlined?: boolean;
  onConfirm(): void;
}

/** For what can't be taken back: the first tap only arms it. */
export function TwoTapButton({
  label,
  confirmLabel,
  startsOutlined = false,
  onConfirm,
  ...button
}: TwoTapButtonProps): ReactElement {
  const [isArmed, setArmed] = useState(false);
  return (
    <DialogButton
      {...button}
      destructive
      mode={startsOutlined && !isArmed ? 'outlined' : 'contained'}
      label={isArmed ? confirmLabel : label}
      onPress={() => {
        setArmed(!isArmed);
        if (isArmed) onConfirm();
      }}
    />
  );
}
