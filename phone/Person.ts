import type { AnswerTo, Question, QuestionKind, QuestionOf, Questions } from './questions';
import type { Run } from './Run';
import type { Screen } from './Screen';

/** What closing a sheet answers. A permission prompt has no way around it. */
const closed = new Map<QuestionKind, null | false>([
  ['alert', null],
  ['camera', null],
  ['library', null],
  ['documents', null],
  ['viewer', null],
  ['qr', null],
  ['share', false],
  ['capture', false],
  ['broadcast', false],
]);

/** Puts the phone's questions (alerts, prompts, pickers, sheets) to whoever holds it, and takes the answers. */
export class Person {
  private lastId = 0;
  private readonly waiting = new Map<number, (answer: never) => void>();
  constructor(private readonly screen: Screen) {}

  /** Never answers once the run that asked is over. */
  ask<Kind extends QuestionKind>(
    run: Pick<Run, 'over'>,
    kind: Kind,
    asked: Questions[Kind]['asked'],
  ): Promise<AnswerTo<Kind>> {
    return new Promise((answered) => {
      if (run.over.aborted) return;
      const id = ++this.lastId;
      const withdraw = (): void => this.settle(id);
      run.over.addEventListener('abort', withdraw);
      this.waiting.set(id, (answer: AnswerTo<Kind>) => {
        run.over.removeEventListener('abort', withdraw);
        answered(answer);
      });
      this.screen.change({ questions: [...this.screen.view.questions, { id, kind, asked } as Question] });
    });
  }

  /** A question that is no longer there, because the app was closed or somebody was faster, takes no answer. */
  answer<Kind extends QuestionKind>(question: QuestionOf<Kind>, answer: AnswerTo<Kind>): void {
    const answered = this.waiting.get(question.id);
    this.settle(question.id);
    answered?.(answer as never);
  }

  /** The oldest open question of a kind, as soon as there is one. */
  whenAsked<Kind extends QuestionKind>(kind: Kind): Promise<QuestionOf<Kind>> {
    return new Promise((found) => {
      const look = (): void => {
        const question = this.screen.view.questions.find((open) => open.kind === kind);
        if (!question) return;
        stop();
        found(question as QuestionOf<Kind>);
      };
      const stop = this.screen.watch(look);
      look();
    });
  }

  /** For the back button: true when a question stood above the app, whether it could be closed or not. */
  closeNewest(): boolean {
    const question = this.screen.view.questions.at(-1);
    if (!question) return false;
    const answer = closed.get(question.kind);
    const mustBeAnswered = question.kind === 'alert' && !question.asked.cancelable;
    if (answer !== undefined && !mustBeAnswered) this.answer(question, answer as never);
    return true;
  }

  private settle(id: number): void {
    this.waiting.delete(id);
    this.screen.change({ questions: this.screen.view.questions.filter((open) => open.id !== id) });
  }
}
