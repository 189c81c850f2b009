/** A private key and the certificate made for it, in PEM. Nobody vouches for it: browsers warn, and a person decides. */
export interface Identity {
  key: string;
  certificate: string;
}

export interface SocketConnection {
  /** Of whoever has connected. */
  readonly address: string;
  readonly port: number;
  onData(heard: (bytes: Uint8Array) => void): void;
  onClose(closed: () => void): void;
  onError(failed: (error: Error) => void): void;
  /** Done once the other side's system has it. */
  write(bytes: Uint8Array): Promise<void>;
  end(bytes?: Uint8Array): void;
  destroy(): void;
}

export interface Listener {
  close(): void;
}

export interface ListenOptions {
  port: number;
  /** Speaks TLS with it. */
  identity?: Identity;
  connected(connection: SocketConnection): void;
  /** The listener itself has failed, after it had begun. */
  failed(error: Error): void;
}

/** Lets others on the same network connect to this phone. All of it ends with the run of the app. */
export interface Sockets {
  /** Rejects when the port is taken. */
  listen(options: ListenOptions): Promise<Listener>;
  makeIdentity(): Promise<Identity>;
}
