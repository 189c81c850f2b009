import { type ReactElement, useState } from 'react';
import { FileButton } from '../shell/FileButton';
import { useControls } from '../shell/usePhoneView';
import { Group } from './parts';

/** What another app on the phone would hand over. */
export function IntoTheApp(): ReactElement {
  const controls = useControls();
  const [text, write] = useState('');
  const send = (hand: (text: string) => void) => (): void => {
    if (!text.trim()) return;
    hand(text.trim());
    write('');
  };
  return (
    <Group title="From another app">
      <div className="intoTheApp">
        <input
          value={text}
          onChange={(event) => write(event.target.value)}
          aria-label="A text or a link"
          placeholder="A text, or nuvra://…"
        />
        <button type="button" onClick={send((given) => void controls.shareIntoApp({ text: given }))}>
          Share text
        </button>
        <button type="button" onClick={send(controls.openLink)}>
          Open link
        </button>
        <FileButton multiple give={(files) => void controls.shareIntoApp({ files })}>
          Share files…
        </FileButton>
      </div>
    </Group>
  );
}
