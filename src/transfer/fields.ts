export const transferFields = () => ({
  /** By transfer id. */
  downloadRequests: {} as Record<string, unknown>,
  uploadRequests: {} as Record<string, unknown>,
  decryptRequests: {} as Record<string, unknown>,
  cancelDecryptRequests: {} as Record<string, unknown>,
  cancelledUploads: {} as Record<string, boolean>,
  uploadedFiles: new Set<string>(),
  sharedAndroidFiles: [] as string[],
  _consumedSharedFileNames: new Set<string>(),
});
