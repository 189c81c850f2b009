import type { ReactElement } from 'react';
import { DialogCard, type DialogCardProps } from './DialogCard';
import { DialogWindow, type DialogWindowProps } from './DialogWindow';

export type DialogProps = Omit<DialogWindowProps, 'children'> & DialogCardProps;

/** A dialog whose owner keeps what it shows. One that remembers something itself draws its own card in the window. */
export const Dialog = ({ visible, onBack, onBackdropPress, ...card }: DialogProps): ReactElement => (
  <DialogWindow visible={visible} onBack={onBack} onBackdropPress={onBackdropPress}>
    <DialogCard {...card} />
  </DialogWindow>
);
