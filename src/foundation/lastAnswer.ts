/** Remembers its last answer: while nothing that it is made of changes, what is drawn from it needn't be drawn again. */
export function lastAnswer<Inputs extends unknown[], Answer>(
  compute: (...inputs: Inputs) => Answer,
): (...inputs: Inputs) => Answer {
  let last: { inputs: Inputs; answer: Answer } | null = null;
  return (...inputs) => {
    if (!last || inputs.some((input, place) => !Object.is(input, last!.inputs[place])))
      last = { inputs, answer: compute(...inputs) };
    return last.answer;
  };
}
