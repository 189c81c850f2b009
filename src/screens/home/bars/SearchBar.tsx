import type { ReactElement } from 'react';
import { View } from 'react-native';
import { DTMFPad } from '../../call/DTMFPad';
import { fieldColors } from './fieldColors';
import { URIInput, type URIInputProps } from './URIInput';

export interface SearchBarProps extends URIInputProps {
  /** The keypad stands below the field. */
  showDialpadExpansion: boolean;
  onDialpadDigit(digit: string): void;
}

/** The field to search and to dial, with the keypad that belongs to it. */
export const SearchBar = ({ showDialpadExpansion, onDialpadDigit, ...field }: SearchBarProps): ReactElement => (
  <View style={{ backgroundColor: fieldColors().ground }}>
    <URIInput {...field} />
    {showDialpadExpansion ? <DTMFPad onDigit={onDialpadDigit} /> : null}
  </View>
);
