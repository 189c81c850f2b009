export interface TextRun {
  kind: 'plain' | 'link' | 'hashtag';
  text: string;
}

// A run begins where the characters of a scheme begin: tried from each of them, a long word would take minutes.
const links = /(?<![\w.+-])[\w.+-]+:\/\/\S+/g;
const hashtags = /#\w+/g;

/** "see https://a.example #fun" in its parts. Together they are the whole text. */
export function textRuns(text: string): TextRun[] {
  return splitText(text, links, 'link').flatMap((run) =>
    run.kind === 'link' ? run : splitText(run.text, hashtags, 'hashtag'),
  );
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
