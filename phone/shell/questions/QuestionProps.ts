import type { AnswerTo, QuestionKind, QuestionOf } from '../../questions';

export interface QuestionProps<Kind extends QuestionKind> {
  asked: QuestionOf<Kind>['asked'];
  answer(given: AnswerTo<Kind>): void;
}
