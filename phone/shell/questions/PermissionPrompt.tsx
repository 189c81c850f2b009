import type { ReactElement } from 'react';
import type { Permission } from '../../../src/platform/permissions';
import type { QuestionProps } from './QuestionProps';

const wishes: Record<Permission, string> = {
  camera: 'take pictures and record video',
  microphone: 'record audio',
  contacts: 'access your contacts',
  notifications: 'send you notifications',
  location: "access this phone's location",
  'location-always': "access this phone's location all the time",
  bluetooth: 'find and connect to nearby devices',
  'phone-numbers': 'read your phone number',
  storage: 'access your files',
  'display-over-apps': 'display over other apps',
};

export const PermissionPrompt = ({ asked, answer }: QuestionProps<'permission'>): ReactElement => (
  <div className="alert" role="alertdialog" aria-modal="true" aria-label="Permission">
    <h2>Allow Tesmo to {wishes[asked.permission]}?</h2>
    {asked.rationale && <p>{asked.rationale.message}</p>}
    <div className="alertButtons">
      <button type="button" onClick={() => answer('granted')}>
        Allow
      </button>
      <button type="button" onClick={() => answer('denied')}>
        Not now
      </button>
      <button type="button" onClick={() => answer('blocked')}>
        Don't allow
      </button>
    </div>
  </div>
);
