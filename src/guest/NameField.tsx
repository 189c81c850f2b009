import type { ReactElement } from 'react';

interface NameFieldProps {
  value: string;
  change(name: string): void;
}

/** How the others see somebody who has no account. */
export const NameField = ({ change, value }: NameFieldProps): ReactElement => (
  <label>
    Your name
    <input
      value={value}
      maxLength={50}
      autoComplete="name"
      onChange={({ currentTarget }) => change(currentTarget.value)}
    />
  </label>
);
