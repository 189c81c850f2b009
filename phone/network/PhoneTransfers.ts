import type { Transfers, Upload } from '../../src/platform/http';
import type { Ground } from '../Ground';
import { guarded } from '../guarded';
import type { Run } from '../Run';
import { asHttp } from '../run/http';
import { joinBytes } from '../storage/encoding';
import type { PhoneFiles } from '../storage/PhoneFiles';
import { parentOf } from '../storage/paths';
import { Download } from './Download';
import type { NetworkSwitch } from './NetworkSwitch';
import { Patience } from './Patience';

/** A write costs some milliseconds however small it is; a progress bar wants to move. */
const PART_LENGTH = 2 ** 18;

async function* inParts(stream: ReadableStream<Uint8Array>): AsyncGenerator<Uint8Array> {
  const reader = stream.getReader();
  let gathered: Uint8Array[] = [];
  let length = 0;
  for (let next = await reader.read(); !next.done; next = await reader.read()) {
    gathered.push(next.value);
    length += next.value.length;
    if (length < PART_LENGTH) continue;
    yield joinBytes(gathered);
    gathered = [];
    length = 0;
  }
  yield joinBytes(gathered);
}

/** Files on their way to and from servers. They travel on while the app is closed. */
export class PhoneTransfers {
  private readonly downloads = new Map<string, Download>();
  constructor(
    private readonly send: Ground['send'],
    private readonly files: PhoneFiles,
    private readonly network: NetworkSwitch,
  ) {}

  facility(run: Run): Transfers {
    return {
      upload: (url, file, headers, progress) => this.upload(url, file, headers, guarded(run, progress)),
      download: (id, url, destination) => this.download(id, url, destination).taskFor(run),
      existing: async () => Array.from(this.downloads.values(), (download) => download.taskFor(run)),
    };
  }

  private upload(
    url: string,
    file: string,
    headers: Record<string, string>,
    progress: (sent: number, total: number) => void,
  ): Upload {
    const cancelled = new AbortController();
    const patience = new Patience();
    const over = AbortSignal.any([cancelled.signal, patience.over, this.network.online]);
    const moved: typeof progress = (sent, total) => {
      patience.renew();
      progress(sent, total);
    };
    const run = async (): ReturnType<Ground['send']> => {
      try {
        const { content } = await this.files.read(file);
        over.throwIfAborted();
        return await this.send(asHttp(url), { headers, body: content, over, progress: moved });
      } finally {
        patience.end();
      }
    };
    return { done: run(), cancel: () => cancelled.abort(new Error('The upload was cancelled')) };
  }

  /** One that is on its way already is not begun again. */
  private download(id: string, url: string, destination: string): Download {
    const running = this.downloads.get(id);
    if (running) return running;
    const download = new Download(id, () => void this.downloads.delete(id));
    this.downloads.set(id, download);
    void this.fetchInto(destination, asHttp(url), download).then(
      () => download.finish((events) => events.done?.()),
      ({ message, errorCode = 0 }: Error & { errorCode?: number }) =>
        download.finish((events) => events.error?.({ error: message, errorCode })),
    );
    return download;
  }

  private async fetchInto(destination: string, url: string, download: Download): Promise<void> {
    const patience = new Patience();
    try {
      await this.fetchPatiently(destination, url, download, patience);
    } finally {
      patience.end();
    }
  }

  private async fetchPatiently(
    destination: string,
    url: string,
    download: Download,
    patience: Patience,
  ): Promise<void> {
    const signal = AbortSignal.any([download.over, patience.over, this.network.online]);
    const { ok, status, headers, body } = await fetch(url, { signal, credentials: 'omit', cache: 'no-store' });
    if (!ok || !body) throw Object.assign(new Error(`The server answered ${status}`), { errorCode: status });
    const bytesTotal = Number(headers.get('content-length') ?? -1);
    download.tell((events) => events.begin?.({ expectedBytes: bytesTotal }));
    const growing = this.files.unfinished();
    try {
      let bytesDownloaded = 0;
      for await (const part of inParts(body)) {
        patience.renew();
        await this.files.append(growing, part);
        bytesDownloaded += part.length;
        download.tell((events) => events.progress?.({ bytesDownloaded, bytesTotal }));
      }
      signal.throwIfAborted();
      await this.files.makeFolder(parentOf(destination));
      await this.files.move(growing, destination);
    } catch (error) {
      await this.files.remove(growing).catch(() => undefined); // it may not have begun to grow
      throw error;
    }
  }
}
