import type { ReactElement, ReactNode } from 'react';
import { View } from 'react-native';
import { fieldColors } from './fieldColors';
import { URIInput, type URIInputProps } from './URIInput';

export interface SearchBarProps extends URIInputProps {
  /** Below the field. */
  children: ReactNode;
}

/** The field to search and to dial, with the keypad that belongs to it. */
export const SearchBar = ({ children, ...field }: SearchBarProps): ReactElement => (
  <View style={{ backgroundColor: fieldColors().ground }}>
    <URIInput {...field} />
    {children}
  </View>
);
