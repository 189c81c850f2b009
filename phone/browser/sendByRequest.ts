import type { Ground } from '../Ground';

/** Streams from disk and tells how far it is: `fetch` does only one of them. */
export const sendByRequest: Ground['send'] = (url, { headers, body, over, progress }) =>
  new Promise((done, failed) => {
    const request = new XMLHttpRequest();
    const stop = (): void => request.abort();
    over.addEventListener('abort', stop);
    request.upload.onprogress = ({ loaded, total }) => progress(loaded, total);
    request.onload = () => done({ status: request.status, body: request.responseText });
    request.onabort = () => failed(over.reason);
    request.onerror = () => failed(new Error(`No answer from ${new URL(url).host}`));
    request.onloadend = () => over.removeEventListener('abort', stop);
    request.open('POST', url);
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    request.send(body as Blob);
  });
