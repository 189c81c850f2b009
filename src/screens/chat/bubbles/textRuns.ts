export interface TextRun {
  kind: 'plain' | 'link' | 'hashtag';
  text: string;
}

// A run begins where the characters of a scheme begin: tried from each of them, a long word would take minutes.
const links = /(?<![\w.+-])[\w.+-]+:\/\/\S+/g;
const hashtags = /#\w+/g;

/** More of one message would hold up the whole screen for seconds. */
export const MOST_LETTERS = 100_000;
/** Links, and whatever else is a view of its own. */
export const MOST_PARTS = 1000;

/** "see https://a.example #fun" in its parts. Of a very long text only the beginning is drawn, with a mark that it goes on. */
export function textRuns(text: string): TextRun[] {
  const drawn = text.length > MOST_LETTERS ? `${text.slice(0, MOST_LETTERS)}…` : text;
  const runs = splitText(drawn, links, 'link').flatMap((run) =>
    run.kind === 'link' ? run : splitText(run.text, hashtags, 'hashtag'),
  );
  const last = runs.filter(({ kind }) => kind !== 'plain')[MOST_PARTS - 1];
  if (!last) return runs;
  const rest = runs.splice(runs.indexOf(last) + 1);
  return [...runs, { kind: 'plain', text: rest.map((run) => run.text).join('') }];
}

export function splitText(text: string, pattern: RegExp, kind: TextRun['kind']): TextRun[] {
  const runs: TextRun[] = [];
  let end = 0;
  for (const match of text.matchAll(pattern)) {
    runs.push({ kind: 'plain', text: text.slice(end, match.index) }, { kind, text: match[0] });
    end = match.index + match[0].length;
  }
  runs.push({ kind: 'plain', text: text.slice(end) });
  return runs.filter((run) => run.text !== '');
}
