import type { ReactElement } from 'react';

const rows = ['qwertyuiop', 'asdfghjkl', 'zxcvbnm'];

/** A picture: typing comes from the computer's keyboard. */
export const SoftKeyboard = ({ height }: { height: number }): ReactElement => (
  <div className="keyboard" style={{ height }} role="img" aria-label="On-screen keyboard">
    {rows.map((row) => (
      <div key={row}>
        {row.split('').map((letter) => (
          <span key={letter}>{letter}</span>
        ))}
      </div>
    ))}
    <div>
      <span className="space">space</span>
    </div>
  </div>
);
