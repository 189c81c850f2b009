import { createRoot } from 'react-dom/client';
import { type Phone, usePhone } from '../platform/phone';
import { GuestPage } from './GuestPage';
import './guest.css';

/** For whoever opens a call's web address: `/call/` and whom to reach. */
export function startGuest(phone: Phone, path: string, place: Element): void {
  usePhone(phone);
  createRoot(place).render(<GuestPage target={path.replace(/^\/call\//, '')} />);
}
