import type { EncryptionMode } from '../nuvrartc/types';
import { type EncoderLimits, noLimits } from './encoderLimits';
import type { ZrtpSession } from './ZrtpSession';

export const mediaSecurityOfAccount = () => ({
  _encryptionMode: 'zrtp_optional' as EncryptionMode,
  _encoderLimits: noLimits as EncoderLimits,
  /** By call UUID. */
  _zrtpSessions: new Map<string, ZrtpSession>(),
});
