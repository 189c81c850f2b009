import type { ReactNode } from 'react';
import { ReadyBox } from '../../screens/home/ReadyBox';
import { operations } from '../operations';

export const readyRoute = operations({
  ready(): ReactNode {
    return <ReadyBox {...this._homeProperties()} />;
  },
});
