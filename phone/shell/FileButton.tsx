import { type ReactElement, type ReactNode, useRef } from 'react';
import type { GivenFile } from '../questions';

interface Props {
  children: ReactNode;
  accept?: string;
  multiple: boolean;
  give(files: GivenFile[]): void;
}

/** Takes files from the computer. */
export function FileButton({ children, accept = '', multiple, give }: Props): ReactElement {
  const input = useRef<HTMLInputElement>(null);
  const chosen = (): void => {
    const files = [...input.current!.files!];
    input.current!.value = ''; // else the same file can't be chosen twice
    if (files.length) give(files.map((file) => ({ name: file.name, type: file.type, content: file })));
  };
  return (
    <>
      <input ref={input} type="file" hidden accept={accept} multiple={multiple} onChange={chosen} />
      <button type="button" onClick={() => input.current!.click()}>
        {children}
      </button>
    </>
  );
}
