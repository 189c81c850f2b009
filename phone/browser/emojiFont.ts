import ranges from '@fontsource/noto-color-emoji/unicode.json';

/** Of these parts the browser fetches those that a text needs. The smaller .woff2 files draw nothing in Chromium. */
const parts = import.meta.glob<string>('/node_modules/@fontsource/noto-color-emoji/files/*-[0-9]*-400-normal.woff', {
  query: '?url',
  import: 'default',
  eager: true,
});

/** Digits, arrows and ™ are emojis too, and would come from here where the fonts before it are missing. */
function isNoText(range: string): boolean {
  const first = Number.parseInt(range.slice('U+'.length), 16);
  return first >= 0x2300 || (first >= 0x2000 && first < 0x2100);
}

for (const [path, url] of Object.entries(parts)) {
  const [, number] = /emoji-(\d+)-/.exec(path)!;
  const unicodeRange = ranges[`[${number}]` as keyof typeof ranges].split(',').filter(isNoText).join();
  // The last font by name that the app and the phone ask for: what it lacks is looked for among the system's own.
  document.fonts.add(new FontFace('Arial', `url(${url})`, { unicodeRange }));
}
