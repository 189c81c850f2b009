import type { PaperProvider } from 'react-native-paper';
import { Icon } from './Icon';
import type { IconName } from './icons';

/** The toolkit draws its icons with ours. */
export const paperSettings: NonNullable<Parameters<typeof PaperProvider>[0]['settings']> = {
  icon: ({ color, name, size }) => <Icon name={name as IconName} size={size} {...(color ? { color } : {})} />,
};
