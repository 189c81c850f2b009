import { phone } from '../platform/phone';

/** The library keeps some questions until it can ask them; whoever waits here wants to go on. */
const ANSWER_WITHIN_S = 15;

type Answered<Answer> = (error?: Error | null, answer?: Answer) => void;

/** For the signalling library's callbacks. */
export const serverAnswer = <Answer = void>(ask: (answered: Answered<Answer>) => void): Promise<Answer> =>
  new Promise((resolve, reject) => {
    const late = (): void => reject(new Error(`no answer in ${ANSWER_WITHIN_S}s`));
    const timer = phone.timers.after(ANSWER_WITHIN_S * 1000, late);
    ask((error, answer) => {
      phone.timers.cancel(timer);
      if (error) reject(error);
      else resolve(answer as Answer);
    });
  });
