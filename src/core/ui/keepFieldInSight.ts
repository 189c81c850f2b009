import { TextInput } from 'react-native';

/** The keyboard, or a turn of the phone, leaves less room, and what is being written may be in the part that goes. */
export function keepFieldInSight(): void {
  const field = TextInput.State.currentlyFocusedField() as unknown as FocusedField | null; // typed for older phones
  field?.scrollIntoView({ block: 'center' });
}
interface FocusedField {
  scrollIntoView(where: { block: 'center' }): void;
}
