import { createRoot } from 'react-dom/client';
import { type Phone, usePhone } from '../platform/phone';
import { GuestPage } from './GuestPage';
import { GuestRoomPage } from './GuestRoomPage';
import './guest.css';

/** For whoever opens a web address of the app: `/call/` and whom to reach, or `/conference/` and which room. */
export function startGuest(phone: Phone, path: string, place: Element): void {
  usePhone(phone);
  const [, kind, target = ''] = /^\/(call|conference)\/(.*)$/.exec(path) ?? [];
  createRoot(place).render(kind === 'conference' ? <GuestRoomPage room={target} /> : <GuestPage target={target} />);
}
