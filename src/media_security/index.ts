import { callEncryption } from './callEncryption';
import { contactSecrets } from './contactSecrets';
import { videoLimits } from './videoLimits';

export const mediaSecurityOperations = [callEncryption, contactSecrets, videoLimits] as const;
