import type { ReactElement } from 'react';
import { usePhoneView } from '../shell/usePhoneView';
import { Group } from './parts';

const LINKS_SHOWN = 3;

/** What left the app for the rest of the phone; nothing is drawn before there is something. */
export function OutOfTheApp(): ReactElement | null {
  const { clipboard, openedLinks } = usePhoneView();
  if (!clipboard && !openedLinks.length) return null;
  return (
    <Group title="To other apps">
      <dl>
        {clipboard && (
          <>
            <dt>Copied</dt>
            <dd>{clipboard}</dd>
          </>
        )}
        {openedLinks.length > 0 && <dt>Opened</dt>}
        {openedLinks.slice(-LINKS_SHOWN).map((link, place) => (
          <dd key={`${place} ${link}`}>{link}</dd>
        ))}
      </dl>
    </Group>
  );
}
