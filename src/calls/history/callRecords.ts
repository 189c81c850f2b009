import { operations } from '../../core/operations';
import { CALL_RECORD } from '../../foundation/contentTypes';
import { USER_AGENT } from '../../foundation/deviceTexts';
import { timestampedLog } from '../../foundation/log';
import { type Given, isRecord, writtenText } from '../../foundation/outsideInput';
import type { AnyCall, JournalEntry, Message } from '../../nuvrartc/types';
import { isTwoPersonCall } from '../callKinds';
import { type CallMetadata, kinds, noteText, referenceOf } from './callNotes';

/** What this phone alone knows of a call: codecs and programs. */
export type CallExtras = Record<string, unknown>;

export interface EndedHere {
  callId: string | null;
  uri: string;
  direction: 'incoming' | 'outgoing';
  duration: number;
  mediaType: string;
  startTime: Date | null;
  extras: CallExtras | null;
  reason?: string;
}

const NOT_ANSWERED = ['missed', 'voicemail', 'rejected'];

/** The user's devices tell each other of their calls. */
export const callRecords = operations({
  _callRecordLocalExtras(call: AnyCall): CallExtras | null {
    if (!isTwoPersonCall(call)) return null;
    const { _cdrCodecs: codecs, _cdrRemoteUserAgent: remote } = call;
    return {
      ...(codecs && Object.keys(codecs).length > 0 && { codecs }),
      userAgents: { local: USER_AGENT, ...(remote && { remote }) },
    };
  },

  _publishCallRecord({ callId, direction, duration, extras, mediaType, reason, startTime, uri }: EndedHere): void {
    const { account, accountId } = this.state;
    const seconds = Math.max(0, Math.floor(duration) || 0);
    if (!account || !accountId || !callId || !uri || (direction === 'incoming' && !seconds)) return;
    const types = mediaType.split(',').flatMap((type) => type.trim() || []);
    const media = types.length > 0 ? types : ['audio'];
    const { deviceId } = this;
    const isDated = startTime && !Number.isNaN(startTime.getTime());
    const record = {
      version: 1,
      sessionId: callId,
      direction,
      outcome: seconds ? 'completed' : 'cancelled',
      duration: seconds,
      remoteParty: uri,
      source: 'local',
      media,
      local: { streams: media, deviceId: String(deviceId ?? ''), ...extras },
      ...(isDated && {
        startTime: startTime.toISOString(),
        stopTime: new Date(startTime.getTime() + seconds * 1000).toISOString(),
      }),
      ...(reason && { reason }),
      ...(direction === 'incoming' && { answeredBy: String(deviceId ?? '') }),
    };
    try {
      account.sendMessage(accountId, JSON.stringify(record), CALL_RECORD);
      timestampedLog('[cdr] told the other devices of call', callId, record.outcome, seconds, 's');
    } catch (error) {
      timestampedLog('[cdr] call', callId, 'is not told:', error);
    }
  },

  async _handleCallDetailRecord({ content, sender }: Message | JournalEntry): Promise<void> {
    const from = sender?.uri;
    if (from && !this._isOwnAddress(from)) return timestampedLog('[cdr] dropped: it comes from', from);
    const record = parsed(content);
    const callId = writtenText(record?.['sessionId']);
    if (!record || !callId) return timestampedLog('[cdr] dropped: it tells of no call');
    const here = String(this.deviceId ?? '');
    const local = isRecord(record['local']) ? record['local'] : {};
    if (here && String(local['deviceId']) === here) return;
    const peer = this._callPeer(writtenText(record['remoteParty']).toLowerCase());
    if (!peer || !this.lookupContact(peer)) return timestampedLog('[cdr] dropped: nobody here has the address', peer);
    const direction = record['direction'] === 'outgoing' ? 'outgoing' : 'incoming';
    const started = new Date(String(record['startTime']));
    const at = Number.isNaN(started.getTime()) ? null : started;
    const text = noteText(at, kindOf(record, direction, here), Number(record['duration']));
    const extras = Object.fromEntries(
      ['codecs', 'userAgents'].flatMap((one) => (isRecord(local[one]) ? [[one, local[one]]] : [])),
    );
    const metadata: CallMetadata = {
      trace: referenceOf(callId, record),
      ...(Object.keys(extras).length > 0 && { cdr: extras }),
    };
    try {
      await this._saveCallNote({ peer, callId, direction, at, text, metadata, rewrite: () => text });
    } catch (error) {
      timestampedLog('[cdr] call', callId, 'is not noted:', error);
    }
  },
});

function kindOf(record: Given, direction: 'incoming' | 'outgoing', here: string): string {
  if (direction === 'outgoing') return kinds.outgoing;
  if (NOT_ANSWERED.includes(String(record['outcome']))) return 'Missed call';
  const { answeredBy } = record;
  return answeredBy && writtenText(answeredBy) !== here ? 'Answered on another device' : kinds.incoming;
}

function parsed(content: unknown): Given | null {
  try {
    const record: unknown = JSON.parse(String(content));
    return isRecord(record) ? record : null;
  } catch {
    return null;
  }
}
