type Channel = (format: string, ...values: unknown[]) => void;

/** Beginnings of the namespaces that print, such as "nuvra:WARN". Empty in the product: add some while hunting a fault. */
export const shownChannels = new Set<string>();

const channel =
  (namespace: string, write: 'info' | 'warn' | 'error'): Channel =>
  (format, ...values) => {
    if ([...shownChannels].some((start) => namespace.startsWith(start)))
      console[write](`${namespace} ${format}`, ...values);
  };

/** Diagnostic channels of one module, for the console alone. Formats may hold placeholders such as "%o". */
export class Logger {
  readonly debug: Channel;
  readonly warn: Channel;
  readonly error: Channel;

  constructor(name?: string) {
    const end = name ? `:${name}` : '';
    this.debug = channel(`nuvra${end}`, 'info');
    this.warn = channel(`nuvra:WARN${end}`, 'warn');
    this.error = channel(`nuvra:ERROR${end}`, 'error');
  }
}

export const appLogger = new Logger('App');
