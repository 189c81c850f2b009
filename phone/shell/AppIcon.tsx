import type { ReactElement } from 'react';
import icon from '../../src/app/assets/images/logo.svg';

/** The app brings its own. */
export const AppIcon = ({ size }: { size: number }): ReactElement => (
  <img className="appIcon" src={icon} width={size} height={size} alt="" />
);
