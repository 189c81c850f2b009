import type { ReactElement } from 'react';
import type { DoNotDisturbSettings as Settings } from '../PhoneView';
import { useControls, usePhoneView } from './usePhoneView';

const callers: Record<Settings['calls'], string> = {
  anyone: 'Anyone',
  contacts: 'Contacts',
  starred: 'Starred contacts',
  none: 'Nobody',
};
const writers: Record<Settings['messages'], string> = {
  anyone: 'Anyone',
  priority: 'Priority conversations',
  none: 'Nobody',
};

interface SelectProps<Value extends string> {
  label: string;
  options: Record<Value, string>;
  value: Value;
  choose(value: Value): void;
}

const Select = <Value extends string>({ choose, label, options, value }: SelectProps<Value>): ReactElement => (
  <label>
    <span>{label}</span>
    <select value={value} onChange={(event) => choose(event.target.value as Value)}>
      {Object.entries<string>(options).map(([option, text]) => (
        <option key={option} value={option}>
          {text}
        </option>
      ))}
    </select>
  </label>
);

interface CheckProps {
  label: string;
  isOn: boolean;
  turn(isOn: boolean): void;
}

const Check = ({ isOn, label, turn }: CheckProps): ReactElement => (
  <label>
    <span>{label}</span>
    <input type="checkbox" checked={isOn} onChange={(event) => turn(event.target.checked)} />
  </label>
);

/** Whom the phone lets through, whatever the app thinks of them. */
export function DoNotDisturbSettings(): ReactElement {
  const { preferConversation, setDoNotDisturb } = useControls();
  const { conversations, doNotDisturb } = usePhoneView();
  return (
    <div className="permissions">
      <Check label="Do not disturb" isOn={doNotDisturb.isOn} turn={(isOn) => setDoNotDisturb({ isOn })} />
      <Select
        label="Calls from"
        options={callers}
        value={doNotDisturb.calls}
        choose={(calls) => setDoNotDisturb({ calls })}
      />
      <Select
        label="Messages from"
        options={writers}
        value={doNotDisturb.messages}
        choose={(messages) => setDoNotDisturb({ messages })}
      />
      <Check
        label="Tesmo may choose who passes"
        isOn={doNotDisturb.isAppTrusted}
        turn={(isAppTrusted) => setDoNotDisturb({ isAppTrusted })}
      />
      {conversations.map(({ address, isPriority, name }) => (
        <Check
          key={address}
          label={`Priority: ${name}`}
          isOn={isPriority}
          turn={(isOn) => preferConversation(address, isOn)}
        />
      ))}
    </div>
  );
}
