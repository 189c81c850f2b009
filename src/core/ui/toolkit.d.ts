// The toolkit as the type checker sees it (tsconfig.json): it would take any text as the name of an icon.
import type { ComponentProps, ReactElement, ReactNode } from 'react';
import type * as toolkit from 'react-native-paper/lib/typescript';
import type { IconName } from './icons';

export * from 'react-native-paper/lib/typescript';

type DrawIcon = (props: { size: number; color: string }) => ReactNode;
type WithOurIcons<Props> = Omit<Props, 'icon'> & { icon?: IconName | DrawIcon };

export type ButtonProps = WithOurIcons<toolkit.ButtonProps>;
export declare const Button: (props: ButtonProps) => ReactElement;
export declare const IconButton: (props: WithOurIcons<ComponentProps<typeof toolkit.IconButton>>) => ReactElement;
export declare const TextInput: {
  (props: ComponentProps<typeof toolkit.TextInput>): ReactElement;
  Icon(props: WithOurIcons<ComponentProps<typeof toolkit.TextInput.Icon>>): ReactElement;
};
