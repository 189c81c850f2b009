import { phone } from '../platform/phone';

export function titleCase(text: string): string {
  return text.replace(/\w\S*/g, (word) => word.charAt(0).toUpperCase() + word.slice(1).toLowerCase());
}

export function copyToClipboard(text: string): true {
  phone.sharing.copyText(text);
  return true;
}
