import type { Subscription } from './subscription';

export interface HttpRequest {
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE' | 'HEAD';
  headers?: Record<string, string>;
  body?: string | Uint8Array;
  signal?: AbortSignal;
  /** The address was announced by a device of one's own in the same network. Redirects are answers like all others. */
  nearby?: boolean;
}

export interface HttpResponse {
  status: number;
  /** Names in lower case. */
  headers: Record<string, string>;
  url: string;
  text(): string;
  json(): unknown;
  bytes(): Uint8Array;
}

/**
 * Every status resolves; only "no answer" rejects. No cookies, no stored logins. An address that begins with "ws:" or
 * "wss:" counts as "http:" or "https:".
 */
export interface Http {
  request(url: string, request?: HttpRequest): Promise<HttpResponse>;
}

export interface Upload {
  done: Promise<{ status: number; body: string }>;
  cancel(): void;
}

export interface DownloadEvents {
  begin?(event: { expectedBytes: number }): void;
  progress?(event: { bytesDownloaded: number; bytesTotal: number }): void;
  done?(): void;
  /** A status other than 2xx is an error with the status as its code. */
  error?(event: { error: string; errorCode: number }): void;
}

export interface DownloadTask {
  id: string;
  listen(events: DownloadEvents): Subscription;
  stop(): void;
}

/** Streams between files and the network, and goes on while the app is closed. */
export interface Transfers {
  upload(
    url: string,
    file: string,
    headers: Record<string, string>,
    progress?: (sent: number, total: number) => void,
  ): Upload;
  /** No partial file stays when it fails or is stopped. */
  download(id: string, url: string, destination: string): DownloadTask;
  /** Downloads that outlived the run of the app that started them. */
  existing(): Promise<DownloadTask[]>;
}
