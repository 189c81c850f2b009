import { type ReactElement, useState } from 'react';
import type { GivenFile } from '../../questions';
import type { CardForm } from '../../system/PhoneBookCards';
import { FileButton } from '../FileButton';
import { useControls } from '../usePhoneView';

const names = [
  ['givenName', 'First name'],
  ['familyName', 'Last name'],
  ['company', 'Company'],
] as const;

/** Adds a card, or changes one. An emptied line goes. */
export function CardFormPage({ filledIn }: { filledIn: CardForm }): ReactElement {
  const { saveCard } = useControls();
  const { emailAddresses = [], phoneNumbers = [], recordID } = filledIn;
  const [photo, setPhoto] = useState<GivenFile | null | undefined>(undefined);

  function save(form: FormData): void {
    const textOf = (name: string): string => (form.get(name) as string).trim();
    const linesOf = (name: string, known: readonly { label: string }[]): [label: string, value: string][] =>
      form
        .getAll(name)
        .map((value, place): [string, string] => [known[place]?.label ?? 'other', (value as string).trim()])
        .filter(([, value]) => value !== '');
    void saveCard({
      ...(recordID ? { recordID } : {}),
      givenName: textOf('givenName'),
      familyName: textOf('familyName'),
      company: textOf('company'),
      phoneNumbers: linesOf('number', phoneNumbers).map(([label, number]) => ({ label, number })),
      emailAddresses: linesOf('email', emailAddresses).map(([label, email]) => ({ label, email })),
      ...(photo === undefined ? {} : { photo }),
    });
  }
  return (
    <form action={save}>
      <h2>{recordID ? 'Edit contact' : 'New contact'}</h2>
      <div className="cardActions">
        <FileButton accept="image/*" multiple={false} give={([file]) => setPhoto(file!)}>
          {photo ? 'Photo chosen' : 'Choose photo'}
        </FileButton>
        <button type="button" onClick={() => setPhoto(null)}>
          {photo === null ? 'Without photo' : 'No photo'}
        </button>
      </div>
      {names.map(([name, label]) => (
        <Line key={name} name={name} label={label} value={filledIn[name] ?? ''} />
      ))}
      {[...phoneNumbers.map(({ number }) => number), ''].map((number, place) => (
        <Line key={number || place} name="number" label="Number" value={number} />
      ))}
      {[...emailAddresses.map(({ email }) => email), ''].map((email, place) => (
        <Line key={email || place} name="email" label="E-mail" value={email} />
      ))}
      <button type="submit" className="main">
        Save
      </button>
    </form>
  );
}

const Line = ({ label, name, value }: { label: string; name: string; value: string }): ReactElement => (
  <label>
    <span>{label}</span>
    <input name={name} defaultValue={value} autoComplete="off" />
  </label>
);
