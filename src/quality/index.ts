/*
 * Gathers this folder's operations into one fixed list.
 */
import { openingReports } from './openingReports';

export const qualityOperations = [openingReports] as const;
