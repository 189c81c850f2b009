import { useEffect, useState } from 'react';
import { phone } from '../../platform/phone';

/** By file. Asked for once: a row that scrolls back into view has its picture at once. */
const known = new Map<string, string>();

const isUrl = (source: string): boolean => /^(https?|data|blob|content):/i.test(source);

/** The address under which a view can load a picture; null until it is known. */
export function usePictureUrl(source: string, failed: (error: Error) => void): string | null {
  const [url, setUrl] = useState(isUrl(source) ? source : (known.get(source) ?? null));
  useEffect(() => {
    if (url) return;
    let isWanted = true;
    phone.files.viewUrl(source).then(
      (found) => {
        known.set(source, found);
        if (isWanted) setUrl(found);
      },
      (error: Error) => isWanted && failed(error),
    );
    return () => void (isWanted = false);
  }, [source, url, failed]);
  return url;
}
