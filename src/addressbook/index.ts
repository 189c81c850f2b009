import { accountStorage } from './accountStorage';
import { deletedGroup } from './deletedGroup';
import { storeIsStable } from './storeIsStable';

export const addressBookOperations = [accountStorage, deletedGroup, storeIsStable] as const;
