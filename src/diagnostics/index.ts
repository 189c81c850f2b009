import { exitReports } from './exitReports';
import { logFile } from './logFile';
import { nativeLogBridge } from './nativeLogBridge';
import { supportRequest } from './supportRequest';
import { trimmingLogs } from './trimLogs';

export const diagnosticsOperations = [exitReports, logFile, nativeLogBridge, supportRequest, trimmingLogs] as const;
