import type { ReactElement } from 'react';
import type { NewCard } from '../../questions';
import type { QuestionProps } from './QuestionProps';
import { Sheet } from './Sheet';

const fields: [name: keyof NewCard, label: string][] = [
  ['givenName', 'First name'],
  ['familyName', 'Last name'],
  ['email', 'E-mail'],
];

export const NewCardSheet = ({ asked, answer }: QuestionProps<'card'>): ReactElement => (
  <Sheet title="New contact" cancel={() => answer(null)}>
    <form
      className="newCard"
      action={(form) => {
        const textOf = (name: keyof NewCard): string => (form.get(name) as string).trim();
        answer({ givenName: textOf('givenName'), familyName: textOf('familyName'), email: textOf('email') });
      }}
    >
      {fields.map(([name, label]) => (
        <label key={name}>
          {label}
          <input name={name} defaultValue={asked[name]} />
        </label>
      ))}
      <button type="submit">Save</button>
    </form>
  </Sheet>
);
