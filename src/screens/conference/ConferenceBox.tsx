import { type ReactElement, useEffect, useReducer } from 'react';
import type { ConferenceBoxProps } from './ConferenceProps';
import { PlainRoom } from './PlainRoom';

/** The room where the user is. */
export function ConferenceBox(props: ConferenceBoxProps): ReactElement {
  const { visit } = props;
  const [, redraw] = useReducer((drawn: number) => drawn + 1, 0);
  useEffect(() => visit.watch(redraw), [visit]);
  useEffect(() => {
    visit.pictures.choose('all');
    return () => visit.pictures.choose('none');
  }, [visit]);
  return <PlainRoom {...props} />;
}
