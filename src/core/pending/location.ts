import type { ChatMessage } from '../../foundation/chatMessage';
import type { JournalEntry, Message } from '../../nuvrartc/types';
import type { LocationLink } from '../../foundation/mapLinks';
import type { ShareState } from '../../location/LocationSharingManager';
import { answers, resolves, standIns } from './standIn';

/** As its dialog showed it. */
interface ShownRequest {
  fromUri: string;
  requestId: string;
}

export const pendingLocation = standIns({
  /** Drops the shares of others that went silent. */
  _mirrorInactivitySweep: answers<() => void>(),
  _liveShareWatchdogTick: answers<() => void>(),
  _forceReconnectForShares: answers<(reason: string) => void>(),
  _handleNuvraRequest:
    answers<(sender: string, body: unknown, options?: { viaPush?: boolean; messageId?: string }) => void>(),
  _hydrateMeetingHandshakeState: resolves<(account?: string) => Promise<void>>(),
  _navigateToChatForMeetingTap: answers<(address: string) => void>(),
  _presentLocationRequestModalForUri: answers<(address: string) => void>(),
  _presentMeetingRequestForUri: answers<(address: string) => void>(),
  _registerMeetingRequestFromPush: answers<(sender: string, body: unknown) => void>(),
  _wipeLocationStateForLogout: resolves<(account: string | null) => Promise<void>>(),
  handleLocationPayload: answers<(address: string, body: string, remote: boolean) => void>(),
  saveIncomingLocation: resolves<(message: Message) => Promise<void>>(),
  /** Another device of the user has answered. */
  _noteSiblingAnsweredLocationRequest: answers<(requestId: string, peer: string) => void>(),
  _noteSiblingAcceptedMeetingRequest: answers<(sessionId: string, peer: string) => void>(),
  /** Another device of the user shares its place. */
  _mirrorStampFromSelfEcho: answers<(peer: string, record: Record<string, unknown>) => void>(),
  messageLocationEnvelope: answers<(message: Message | JournalEntry) => Record<string, unknown> | null>(null),
  _isLocationJournalPayload: answers<(message: Message | JournalEntry, body: string | null) => boolean>(false),
  _renderOwnLocationCarbon:
    resolves<
      (
        message: Message | JournalEntry,
        envelope: Record<string, unknown>,
        receiver: string,
        options?: { persistOnly?: boolean },
      ) => Promise<boolean>
    >(false),
  _locationStoredMetadata: answers<(metadata: Record<string, unknown>) => Record<string, unknown> | null>(null),
  _locationRelatedAction: answers<(metadata: Record<string, unknown>) => string | null>(null),
  _sendLocationSharing:
    resolves<(address: string, message: unknown, options?: { wireOnly?: boolean }) => Promise<void>>(),
  _resendLocationRow: resolves<(row: Record<string, unknown>, date: Date) => Promise<void>>(),
  /** For a deleted position: answers the other messages that go with it. */
  _endSharesOfBubble: answers<(bubble: ChatMessage, address: string) => string[]>([]),
  _acceptMeetingRequest: resolves<(request: ShownRequest & { excludeOriginRadiusMeters?: number }) => Promise<void>>(),
  _rejectMeetingRequest: resolves<(request: ShownRequest) => Promise<void>>(),
  /** From a bubble: opens the dialog once more. */
  _promptMeetingRequest: resolves<(request: ShownRequest & { expiresAt: number | null }) => Promise<void>>(),
  _closeMeetingRequestModal: answers<() => void>(),
  _suppressMeetingDisclaimer: resolves<() => Promise<void>>(),
  _acceptLocationRequest:
    resolves<
      (
        request: ShownRequest,
        choice: { kind: 'once' | 'fixed'; durationMs: number; periodLabel: string },
      ) => Promise<void>
    >(),
  _declineLocationRequest: answers<(request: ShownRequest) => void>(),
  _closeLocationRequestModal: answers<() => void>(),
  pauseLocationShare: answers<(address: string, shareId: string) => boolean>(false),
  resumeLocationShare: answers<(address: string, shareId: string, metadata: ChatMessage['metadata']) => boolean>(false),
  getLocationShareState: answers<(address: string, shareId: string) => ShareState>('stopped'),
  /** A place that the contact has sent: opens the share dialog to meet there. */
  meetMeAt: resolves<(address: string, link: LocationLink) => Promise<void>>(),
  saveShareLocationPrefs:
    resolves<
      (
        address: string,
        choice: { mode: 'once' | 'untilStopped' | 'untilReturn'; selectedInterval: number },
      ) => Promise<void>
    >(),
  stopSharesRepliesTo: answers<(id: string) => string[]>([]),
});
