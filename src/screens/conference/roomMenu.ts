import type { RoomView } from '../../conference/visit/RoomVisit';
import type { IconName } from '../../core/ui/icons';

export interface RoomMenuEntry {
  does: 'invite' | 'share' | 'bridge' | 'record' | 'speakers' | 'leave';
  icon: IconName;
  label: string;
}

interface RoomMenuOptions {
  view: RoomView;
  isFolded: boolean;
  hasBridge: boolean;
  showsBridge: boolean;
  /** Null where nothing can be recorded. */
  isRecording: boolean | null;
  /** How many others show themselves. */
  pictures: number;
}

/** Half a screen has room for what brings others in. */
export function roomMenu(options: RoomMenuOptions): (RoomMenuEntry | 'divider')[] {
  const { hasBridge, isFolded, isRecording, pictures, showsBridge, view } = options;
  const entries: (RoomMenuEntry | 'divider')[] = [
    { does: 'invite', icon: 'account-plus', label: 'Invite participants...' },
    { does: 'share', icon: 'share-variant', label: 'Share conference link...' },
  ];
  if (isFolded) return entries;
  if (view === 'audio' && hasBridge)
    entries.push({ does: 'bridge', icon: 'bridge', label: showsBridge ? 'Hide PSTN bridge' : 'Show PSTN bridge' });
  if (view !== 'video' && isRecording !== null)
    entries.push(
      isRecording
        ? { does: 'record', icon: 'stop-circle', label: 'Stop recording audio...' }
        : { does: 'record', icon: 'record-circle', label: 'Record audio...' },
    );
  if (view === 'video' && pictures > 1)
    entries.push({ does: 'speakers', icon: 'account-tie', label: 'Select speakers...' });
  return [...entries, 'divider', { does: 'leave', icon: 'phone-hangup', label: 'Leave' }];
}
