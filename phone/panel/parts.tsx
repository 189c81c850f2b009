import { type ReactElement, type ReactNode, useId } from 'react';
import { Icon, type IconName } from './Icon';

export function Group({ title, children }: { title: string; children: ReactNode }): ReactElement {
  const id = useId();
  return (
    <section aria-labelledby={id}>
      <h2 id={id}>{title}</h2>
      {children}
    </section>
  );
}

interface KeyProps {
  icon: IconName;
  children: ReactNode;
  press(): void;
}

export const Key = ({ icon, children, press }: KeyProps): ReactElement => (
  <button type="button" className="key" onClick={press}>
    <Icon name={icon} />
    {children}
  </button>
);

interface ChoiceProps<Value extends string> {
  label: string;
  options: Record<Value, string>;
  value: Value;
  choose(value: Value): void;
}

/** One of a few, all of them in sight. */
export function Choice<Value extends string>({ label, options, value, choose }: ChoiceProps<Value>): ReactElement {
  const name = useId();
  return (
    <div className="choice" role="radiogroup" aria-label={label}>
      {(Object.entries(options) as [Value, string][]).map(([option, text]) => (
        <label key={option}>
          <input type="radio" name={name} checked={option === value} onChange={() => choose(option)} />
          {text}
        </label>
      ))}
    </div>
  );
}

interface ToggleProps {
  children: ReactNode;
  isOn: boolean;
  isDisabled?: boolean;
  turn(isOn: boolean): void;
}

export const Toggle = ({ children, isOn, isDisabled = false, turn }: ToggleProps): ReactElement => (
  <label className="toggle">
    <span>{children}</span>
    <input
      type="checkbox"
      role="switch"
      checked={isOn}
      disabled={isDisabled}
      onChange={(event) => turn(event.target.checked)}
    />
  </label>
);
