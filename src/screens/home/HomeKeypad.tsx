import type { ReactElement } from 'react';
import { useBackButton } from '../../core/ui/screen';
import { DTMFPad } from '../call/DTMFPad';
import type { ReadyBox } from './ReadyBox';

/** The keys that write into the search field. */
export function HomeKeypad({ compact = false, home }: { compact?: boolean; home: ReadyBox }): ReactElement {
  useBackButton(true, home.toggleAbDialpad);
  return <DTMFPad compact={compact} onDigit={home.handleAbDialpadDigit} />;
}
