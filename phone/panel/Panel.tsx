import type { ReactElement } from 'react';
import { PermissionList } from '../shell/PermissionList';
import { useControls, usePhoneView } from '../shell/usePhoneView';
import { Calls } from './Calls';
import { IntoTheApp } from './IntoTheApp';
import { Keys } from './Keys';
import { OutOfTheApp } from './OutOfTheApp';
import { Key } from './parts';
import { Surroundings } from './Surroundings';
import './panel.css';

/** What a person who tests the app does to the phone. */
export function Panel(): ReactElement {
  const { failApp, openTray } = useControls();
  const { name, os, notifications, isTrayOpen } = usePhoneView();
  const other = name === 'alice' ? 'Bob' : 'Alice';
  return (
    <aside className="panel" aria-label="Tester's panel">
      <header>
        <h1>{name}'s phone</h1>
        <p>
          {os === 'ios' ? 'iOS' : 'Android'} ·{' '}
          <a href={`?phone=${other.toLowerCase()}`} target="_blank" rel="noreferrer">{`Open ${other}'s phone`}</a>
        </p>
      </header>
      <Keys />
      <Key icon="bell" press={() => openTray(!isTrayOpen)}>
        {`Notifications (${notifications.length})`}
      </Key>
      <Surroundings />
      <Calls />
      <IntoTheApp />
      <details>
        <summary>Permissions</summary>
        <PermissionList />
      </details>
      <details>
        <summary>Let the app fail</summary>
        <div className="keys">
          <Key icon="power" press={() => failApp('native crash')}>
            Crash
          </Key>
          <Key icon="power" press={() => failApp('not responding')}>
            Hang
          </Key>
        </div>
      </details>
      <OutOfTheApp />
    </aside>
  );
}
