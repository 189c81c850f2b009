import { type Endpoint, HttpError, json } from '../http/visit';
import type { Store } from '../store/Store';
import type { CallStep, EndedCall } from './Call';
import { tracePage } from './tracePage';

interface Row {
  steps: string;
  summary: string | null;
}

/** What the server knows of calls that are over. Whoever knows a call's id, which is drawn at random, may read it. */
export class CallReports {
  constructor(private readonly store: Store) {}

  add(call: EndedCall): void {
    this.store.run(
      'insert or replace into call_reports values (?, ?, ?)',
      call.callId,
      JSON.stringify(call.steps),
      call.answeredAt === null ? null : JSON.stringify(summaryOf(call, call.answeredAt)),
    );
  }

  /** Lays fields over a summary: a gateway, and losses on the way, that can't happen here. */
  change(callId: string, fields: Record<string, unknown>): void {
    const row = this.find(callId);
    if (!row?.summary) throw new Error('No such call');
    const summary = { ...(JSON.parse(row.summary) as object), ...fields };
    this.store.run('update call_reports set summary = ? where call_id = ?', JSON.stringify(summary), callId);
  }

  /** /qos/call/CALLID/summary */
  readonly summaries: Endpoint = ({ segments: [call, callId = '', what] }) => {
    if (call !== 'call' || what !== 'summary') throw new HttpError(404, 'Not found');
    return json(this.summaryOf(callId));
  };

  readonly traces: Endpoint = ({ query }) => {
    const callId = query.get('callid') ?? '';
    return {
      headers: { 'Content-Type': 'text/html; charset=utf-8' },
      body: tracePage(callId, this.stepsOf(callId)),
    };
  };

  stepsOf(callId: string): CallStep[] {
    const row = this.find(callId);
    if (!row) throw new HttpError(404, 'No such call');
    return JSON.parse(row.steps) as CallStep[];
  }

  summaryOf(callId: string): object {
    const summary = this.find(callId)?.summary;
    if (!summary) throw new HttpError(404, 'No such call');
    return JSON.parse(summary) as object;
  }

  private find(callId: string): Row | null {
    return this.store.find<Row>('select steps, summary from call_reports where call_id = ?', callId);
  }
}

/** Between two phones media pass the server by: of them it claims nothing. */
function summaryOf({ callId, endedAt, hasVideo, media }: EndedCall, answeredAt: number): object {
  const known = {
    nuvra_session_id: callId,
    media_types: hasVideo ? ['audio', 'video'] : ['audio'],
    duration_s: Math.round((endedAt - answeredAt) / 1000),
    ended_at: endedAt,
  };
  if (!media) return known;
  const isHeard = media.received > 0 && media.sent > 0;
  return {
    ...known,
    evaluation: isHeard ? 'ok' : 'no-media',
    evaluation_text: isHeard ? 'Media flowed both ways' : 'No media arrived',
    media_ok: isHeard,
    user_agents: { remote: 'Echo test' },
    legs: { webrtc: { packets_client_to_server: media.received, packets_server_to_client: media.sent } },
  };
}
