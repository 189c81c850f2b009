import { useCallback, useEffect, useRef, useState } from 'react';
import { useBelongings } from '../core/ui/screen';
import { phone } from '../platform/phone';
import {
  type AndroidStatus,
  androidRows,
  type DndMode,
  type IosNotifications,
  type IosStatus,
  iosRows,
  type SystemRow,
  withoutStatus,
} from './systemRows';

type Status =
  { os: 'android'; status: AndroidStatus } | { os: 'ios'; status: IosStatus; settings: IosNotifications | null };

/** The phone may need a moment to apply what was changed. */
const READ_AGAIN_AFTER_MS = 1500;

export interface SystemRows {
  rows: SystemRow[];
  hasStatus: boolean;
  read(): void;
  /** Does something that may change the rows, and reads them again. */
  change(what: () => Promise<unknown>): void;
}

/** What the phone says now of somebody, for as long as the dialog is open. */
export function useSystemRows(address: string, mode: DndMode): SystemRows {
  const [status, setStatus] = useState<Status | null | 'not read yet'>('not read yet');
  const lastRead = useRef(0);
  const owned = useBelongings();

  const read = useCallback((): void => {
    const turn = ++lastRead.current;
    void readStatus(address).then((found) => {
      if (turn === lastRead.current) setStatus(found); // a later answer counts
    });
  }, [address]);

  useEffect(() => {
    read();
    const returning = phone.app.onState((state) => state === 'active' && read());
    return () => {
      lastRead.current += 1;
      returning.remove();
    };
  }, [read]);

  const change = (what: () => Promise<unknown>): void => {
    void attempt(what).then(() => owned.lasts && read());
    owned.after(READ_AGAIN_AFTER_MS, read);
  };
  const known = status === 'not read yet' ? null : status;
  const rows = known ? rowsOf(known, mode, address) : withoutStatus(known !== status);
  return { rows, hasStatus: known !== null, read, change };
}

function rowsOf(found: Status, mode: DndMode, address: string): SystemRow[] {
  if (found.os === 'android') return androidRows(found.status, mode, address);
  return iosRows(found.status, found.settings, address);
}

async function readStatus(address: string): Promise<Status | null> {
  const { AndroidSettings, APNSTokenModule } = phone.modules;
  if (AndroidSettings) {
    const status = await attempt(() => AndroidSettings.getDndBypassStatus(address));
    return status && { os: 'android', status };
  }
  if (!APNSTokenModule) return null;
  const settings = await attempt(() => APNSTokenModule.getNotificationSettings());
  const status = await attempt(() => APNSTokenModule.hasSystemContactForUri(address));
  return status && { os: 'ios', status, settings };
}

async function attempt<Answer>(ask: () => Promise<Answer>): Promise<Answer | null> {
  try {
    return await ask();
  } catch (error) {
    console.warn('[dnd]', error);
    return null;
  }
}
