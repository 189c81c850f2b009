import { deletedGroup } from './deletedGroup';
import { storeIsStable } from './storeIsStable';

export const addressBookOperations = [deletedGroup, storeIsStable] as const;
