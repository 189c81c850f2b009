/*
 * Answers the call requests with a 501 refusal, through one shared function that throws.
 */
import { Refused, type Requests } from '../connections/requests';

type Calling =
  | 'account-call'
  | 'call-answer'
  | 'call-update'
  | 'call-answer-update'
  | 'call-candidates'
  | 'call-send-message'
  | 'call-send-dtmf'
  | 'call-terminate';

/**
 * The return type never fits whatever a handler should return, so one function can stand for them
 * all.
 */
const notThereYet = (): never => {
  throw new Refused('501 No calls yet');
};

export const calling: Pick<Requests, Calling> = {
  'account-call': notThereYet,
  'call-answer': notThereYet,
  'call-update': notThereYet,
  'call-answer-update': notThereYet,
  'call-candidates': notThereYet,
  'call-send-message': notThereYet,
  'call-send-dtmf': notThereYet,
  'call-terminate': notThereYet,
};
