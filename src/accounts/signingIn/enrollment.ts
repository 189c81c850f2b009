import { phone } from '../../platform/phone';

const EMAIL = /^\w+([.-]\w+)*@\w+([.-]\w+)*\.\w{2,}$/;

export interface EnrollmentForm {
  username: string;
  email: string;
  password: string;
  password2: string;
}

/** What the sign-in needs of a new account. */
export interface NewAccount {
  id: string;
  password: string;
  displayName: string;
  email: string;
}

export const emptyForm: EnrollmentForm = { username: '', email: '', password: '', password2: '' };

/** What each field makes of the text typed into it. */
export const enrollmentFields: Record<keyof EnrollmentForm, (typed: string) => string> = {
  username: (typed) => typed.replace(/[^\w|.-]/g, '').toLowerCase(),
  email: (typed) => typed.trim().toLowerCase(),
  password: (typed) => typed.trim(),
  password2: (typed) => typed.trim(),
};

export const isRecoveryEmail = (email: string): boolean => EMAIL.test(email);

/** What still stands against signing up, in the order of the fields; null when nothing does. */
export function whatIsMissing({ username, email, password, password2 }: EnrollmentForm): string | null {
  if (username.length < 4) return 'Enter username (min 4 letters)';
  if (!isRecoveryEmail(email)) return 'Enter valid email address';
  if (!password) return 'Enter password';
  if (password !== password2) return 'Passwords do not match';
  return null;
}

/** Creates the account on the server. Fails with a text for the user. */
export async function enroll(url: string, form: EnrollmentForm, phoneNumber: string): Promise<NewAccount> {
  const { username, password, email } = form;
  const response = await phone.http.request(url, {
    method: 'POST',
    headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
    body: new URLSearchParams({ username, password, phoneNumber, display_name: username, email }).toString(),
  });
  const id = readEnrollmentAnswer(response.text());
  return { id, password, displayName: username, email };
}

interface EnrollmentAnswer {
  success?: unknown;
  sip_address?: unknown;
  error?: unknown;
  error_message?: unknown;
}

/** The address of the new account. */
function readEnrollmentAnswer(text: string): string {
  const { success, sip_address, error, error_message } = parseAnswer(text);
  if (success === true && typeof sip_address === 'string' && sip_address) return sip_address;
  if (error === 'user_exists') throw new Error('Username is taken. Choose another one!');
  throw new Error(typeof error_message === 'string' && error_message ? error_message : 'Could not create the account');
}

function parseAnswer(text: string): EnrollmentAnswer {
  try {
    return Object(JSON.parse(text)) as EnrollmentAnswer;
  } catch {
    throw new Error('Could not decode response data');
  }
}
