/** What the log viewer shows. */
export interface DiagnosticsState {
  showLogsModal: boolean;
  /** The app's own log, as it was read last. */
  logs: string;
  /** A log that somebody has sent, and who. */
  attachedLogContent: string | null;
  attachedLogUri: string | null;
}

export const diagnosticsStateOfAccount = (): DiagnosticsState => ({
  showLogsModal: false,
  logs: '',
  attachedLogContent: null,
  attachedLogUri: null,
});
