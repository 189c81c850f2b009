import { type ReactElement, useEffect, useReducer, useState } from 'react';
import { hasHandUp } from '../../conference/visit/raisedHands';
import { VuMeter } from '../../core/ui/audio/VuMeter';
import type { Participant } from '../../nuvrartc/types';
import { callDuration } from '../call/overlay/callDuration';
import { AudioParticipant, rateText } from './AudioParticipant';
import { audioRows } from './audioRows';
import { Invitations } from './Invitations';
import type { LineFigures } from './MediaFigures';
import { Microphone, RemoveControl } from './Moderation';
import { described } from './personNames';
import { RadioBadge } from './Radio';
import type { RoomScreen } from './RoomScreen';
import type { Stage } from './Stage';
import { useLevel } from './useLevel';
import { useNow } from './useRoomNews';

/** Everybody in the room, heard or seen, and whoever was invited. */
export function PeopleList({ screen }: { screen: RoomScreen }): ReactElement {
  const now = useNow();
  const { call, stage, visit } = screen;
  const { bridges, people, telephones } = audioRows({ participants: call.participants, joinedAt: visit.joinedAt });
  // Its sound is that of the telephone, as long as there is only one.
  const lender = !stage.showsBridge && telephones.length === 1 ? (bridges[0] ?? null) : null;
  return (
    <>
      <OwnRow screen={screen} now={now} />
      {people.map((participant) => (
        <PersonRow key={participant.id} participant={participant} screen={screen} now={now} />
      ))}
      {stage.showsBridge
        ? bridges.map((participant) => (
            <BridgeRow key={participant.id} participant={participant} screen={screen} now={now} />
          ))
        : null}
      {telephones.map((participant) => (
        <TelephoneRow key={participant.id} participant={participant} screen={screen} now={now} lender={lender} />
      ))}
      <Invitations {...screen} />
    </>
  );
}

interface RowProps {
  participant: Participant;
  screen: RoomScreen;
  now: number;
}

function OwnRow({ now, screen }: Omit<RowProps, 'participant'>): ReactElement {
  const { call, callState, stage } = screen;
  const rate = useLastRate(stage.figures.lines.get(call.id));
  return (
    <AudioParticipant
      {...described(call.localIdentity, screen)}
      status={callState ? callDuration(now - callState.startTime.getTime()) : ''}
      meter={<Meter stage={stage} id={call.id} />}
      hasHandUp={hasHandUp(call, call.id)}
      rate={rateText(rate, true)}
    />
  );
}

function PersonRow({ now, participant, screen }: RowProps): ReactElement {
  const { id, identity } = participant;
  const { stage } = screen;
  const rate = useLastRate(stage.figures.lines.get(id));
  return (
    <AudioParticipant
      {...described(identity, screen)}
      status={timeInRoom(screen, participant, now)}
      meter={<Meter stage={stage} id={id} />}
      hasHandUp={hasHandUp(screen.call, id)}
      rate={rateText(rate, false)}
      badge={<RadioBadge participant={participant} />}
      buttons={<Microphone participant={participant} screen={screen} />}
      corner={<RemoveControl participant={participant} screen={screen} />}
    />
  );
}

function BridgeRow({ now, participant, screen }: RowProps): ReactElement {
  const { id, identity } = participant;
  const rate = useLastRate(screen.stage.figures.lines.get(id));
  return (
    <AudioParticipant
      {...described(identity, screen)}
      identity="bridge"
      label="SIP"
      status={timeInRoom(screen, participant, now)}
      meter={<Meter stage={screen.stage} id={id} />}
      rate={rateText(rate, false)}
    />
  );
}

function TelephoneRow({ lender, now, participant, screen }: RowProps & { lender: Participant | null }): ReactElement {
  const rate = useLastRate(lender ? screen.stage.figures.lines.get(lender.id) : undefined);
  return (
    <AudioParticipant
      {...described(participant.identity, screen)}
      label="SIP"
      status={timeInRoom(screen, participant, now)}
      meter={<TelephoneMeter participant={participant} />}
      hasHandUp={hasHandUp(screen.call, participant.id)}
      rate={rateText(rate, false)}
      badge={<RadioBadge participant={participant} />}
      buttons={<Microphone participant={participant} screen={screen} />}
      corner={<RemoveControl participant={participant} screen={screen} />}
    />
  );
}

const Meter = ({ id, stage }: { id: string; stage: Stage }): ReactElement => (
  <VuMeter width="100%" cellHeight={5} level={useLevel(stage, id)} />
);

const LOUDEST = 127;

/** The room itself says how loud telephones are. */
function TelephoneMeter({ participant }: { participant: Participant }): ReactElement {
  const [, redraw] = useReducer((drawn: number) => drawn + 1, 0);
  useEffect(() => {
    participant.on('updated', redraw);
    return () => void participant.off('updated', redraw);
  }, [participant]);
  return <VuMeter width="100%" cellHeight={5} level={Math.min(1, Math.sqrt(participant.audioLevel / LOUDEST))} />;
}

/** The last one that was any: in a pause, nothing jumps. */
function useLastRate(line: LineFigures | undefined): number {
  const [last, setLast] = useState(0);
  const rate = line ? line.audioRate + line.videoRate : 0;
  if (rate > 0 && rate !== last) setLast(rate);
  return rate || last;
}

function timeInRoom({ visit }: RoomScreen, { id }: Participant, now: number): string {
  const joinedAt = visit.joinedAt.get(id);
  return joinedAt === undefined ? '' : callDuration(now - joinedAt);
}
