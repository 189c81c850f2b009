import type { AndroidSettings, APNSTokenModule, DndBypassStatus } from '../platform/modules';

export type DndMode = 'bypass' | 'default' | 'mute';

export type RowAction =
  'allow' | 'grant access' | 'open card' | 'open contacts' | 'open conversation' | 'add contact' | 'open notifications';

export const actionLabels: Record<RowAction, string> = {
  allow: 'Allow through Do Not Disturb',
  'grant access': 'Grant Do Not Disturb access',
  'open card': 'Open contact card',
  'open contacts': 'Open Contacts',
  'open conversation': 'Open conversation settings',
  'add contact': 'Add to Contacts',
  'open notifications': 'Open Tesmo notification settings',
};

/** What the phone's own do-not-disturb does with somebody, in words, and where to change it. */
export interface SystemRow {
  level: 'ok' | 'warn' | 'info';
  label: string;
  text: string;
  actions: RowAction[];
}

export type IosStatus = Pick<Awaited<ReturnType<APNSTokenModule['hasSystemContactForUri']>>, 'status'>;
export type IosNotifications = Awaited<ReturnType<APNSTokenModule['getNotificationSettings']>>;
export type AndroidStatus = Awaited<ReturnType<AndroidSettings['getDndBypassStatus']>>;

type Finding = Omit<SystemRow, 'label'>;
const ok = (text: string, ...actions: RowAction[]): Finding => ({ level: 'ok', text, actions });
const warn = (text: string, ...actions: RowAction[]): Finding => ({ level: 'warn', text, actions });
const info = (text: string, ...actions: RowAction[]): Finding => ({ level: 'info', text, actions });

export function androidRows(status: DndBypassStatus, mode: DndMode, address: string): SystemRow[] {
  const calls = aboutCalls(status, address);
  // Whoever wants to take the star back needs the card as well.
  const hasCard = status.contactsPermission && status.contactFound;
  if (hasCard && !calls.actions.includes('open card')) calls.actions.push('open card');
  const rows: SystemRow[] = [
    { label: 'Messages', ...aboutMessages(status, mode) },
    { label: 'Calls', ...calls },
  ];
  if (!status.policyAccess) rows.push(aboutAccess(mode));
  return rows;
}

function aboutMessages(status: DndBypassStatus, mode: DndMode): Finding {
  const isBypass = mode === 'bypass';
  const allow: RowAction[] = isBypass ? ['allow'] : [];
  const or = (hint: string): string => (isBypass ? `Allow them through here, or ${lowerFirst(hint)}` : hint);
  if (!status.supported) return info('Per-conversation priority needs Android 11 or newer.');
  if (status.channelBypassDnd) return ok('Will bypass.');
  if (status.conversationSenders === 'none')
    return warn(
      'Modes › Do Not Disturb › People › Messages is set to allow no conversations, so nothing gets through.',
      ...allow,
    );
  if (status.conversationSenders === 'anyone') return ok('Will bypass.');
  if (!status.conversationChannelExists)
    return warn(`Not set up yet. ${or('Exchange a message first and mark them Priority.')}`, ...allow);
  if (status.priorityConversation) return ok('Will bypass.');
  return warn(
    `Not marked Priority. ${or('Long-press one of the notifications and choose Priority.')}`,
    ...allow,
    'open conversation',
  );
}

function aboutCalls(status: DndBypassStatus, address: string): Finding {
  if (status.callSenders === 'none')
    return warn('Modes › Do Not Disturb › People › Calls is set to allow no calls, so nothing gets through.');
  if (status.callSenders === 'anyone') return ok('Will bypass.');
  if (!status.contactsPermission) return info('Contacts access is needed to check whether this person is starred.');
  if (!status.contactFound)
    return warn(
      `No contact card lists ${address} as an email, so Do Not Disturb cannot recognise the calls.`,
      'open contacts',
    );
  if (status.callSenders === 'contacts') return ok('Will bypass.');
  if (status.contactStarred) return ok('Will bypass, because this contact is starred. Open the card to unstar.');
  return warn(
    'Open the contact card and star it. Do Not Disturb only lets starred contacts call through.',
    'open card',
  );
}

const aboutAccess = (mode: DndMode): SystemRow =>
  mode === 'bypass'
    ? {
        label: 'Bypass not applied',
        ...warn(
          'Tesmo needs Do Not Disturb access to let this contact through. Until then the switch above only affects Tesmo’s own bell.',
          'grant access',
        ),
      }
    : {
        label: 'Some settings not readable',
        ...info(
          'Grant Tesmo Do Not Disturb access to confirm the system side as well as the per-contact side.',
          'grant access',
        ),
      };

export function iosRows({ status }: IosStatus, settings: IosNotifications | null, address: string): SystemRow[] {
  const rows: SystemRow[] = [];
  const add = (label: string, finding: Finding): unknown => rows.push({ label, ...finding });
  if (status === 'missing')
    add(
      'Contact card',
      warn(
        `No card in Contacts lists ${address} as an email. Add it, or Focus can never match this person.`,
        'add contact',
      ),
    );
  else if (status !== 'found') add('Contact card', info('Contacts access is needed to check this.'));
  if (settings?.timeSensitive === 'disabled')
    add(
      'Time Sensitive notifications',
      warn(
        'Turned off for Tesmo. Messages from this contact are marked Time Sensitive, and iOS downgrades them to ordinary notifications while this is off — so Focus holds them back whatever the People list says.',
        'open notifications',
      ),
    );
  else if (settings?.permission === 'denied' || settings?.permission === 'blocked')
    add(
      'Notifications',
      warn('Turned off for Tesmo entirely. Nothing gets through, Focus or no Focus.', 'open notifications'),
    );
  add('Messages', info('Settings › Focus › Do Not Disturb › People › Allow Notifications From — add this contact.'));
  add(
    'Calls',
    info(
      'Settings › Focus › Do Not Disturb › People › Allow Calls From — set it to Favorites (or another group this contact belongs to).',
    ),
  );
  return rows;
}

export const withoutStatus = (isLoading: boolean): SystemRow[] => [
  isLoading
    ? { label: 'Checking…', ...info('Reading the current system settings.') }
    : {
        label: 'Not available',
        ...info('The system Do Not Disturb settings could not be read on this device.'),
      },
];

const lowerFirst = (text: string): string => text.charAt(0).toLowerCase() + text.slice(1);
