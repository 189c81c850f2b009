import { trimmingLogs } from './trimLogs';

export const diagnosticsOperations = [trimmingLogs] as const;
