/*
 * Runs mayLoadByItself through a table of cases. Each case starts from a small document and
 * circumstances in which it may load, and changes only what its name speaks of. A refusal
 * therefore comes from that one change, and the options show which limits a file in view can pass.
 */
import { expect, test } from 'vitest';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { type AutoDownloadOptions, type Circumstances, mayLoadByItself } from './autoDownloadRules';

/**
 * Fixed, so that the ages don't depend on the day the test runs.
 */
const now = Date.parse('2026-01-20T12:00:00Z');
/**
 * Takes fractions: ages are rounded up to whole days and must stay below 10, so 9 days pass, while
 * 9.05 count as 10 and don't.
 */
const daysAgo = (days: number): string => new Date(now - days * 24 * 60 * 60 * 1000).toISOString();
/**
 * Nothing here stands in the way of a download; a case overrides single fields.
 */
const atEase: Circumstances = {
  connectivity: 'wifi',
  deviceSettings: {},
  fileTransferUrl: 'https://alpha.test/files',
  isSyncing: false,
  isOpenChat: true,
  now,
};
/**
 * Decimal, like the limit for mobile networks: 20,000,000 bytes still load there, one more does
 * not.
 */
const MB = 1_000_000;
const url = 'https://alpha.test/files/b/a/t1/a.pdf';

// Name, changes to the file, changes to the circumstances, options, answer. The last two cases
// show the order of the checks: a freed file is refused before its expiry is looked at.
test.each<
  [
    string,
    Partial<FileTransferMetadata>,
    Partial<Circumstances>,
    AutoDownloadOptions,
    ReturnType<typeof mayLoadByItself>,
  ]
>([
  ['a fresh document', { timestamp: daysAgo(1) }, {}, {}, true],
  ['one without a date', {}, {}, {}, true],
  ['one at another server', { url: 'https://alpha.test.evil.test/files/a' }, {}, { viewport: true }, false],
  ['one of unknown size', { filesize: undefined }, {}, { viewport: true }, false],
  ['one that was freed', { purged: true }, {}, {}, false],
  ['one that the user paused', { paused: true }, {}, {}, false],
  ['one that failed', { failed: true }, {}, {}, false],
  ['one for another chat', {}, { isOpenChat: false }, {}, false],
  ['against the wish for this network', {}, { deviceSettings: { autoDownloadOnWifi: false } }, {}, false],
  ['with a wish for another network', {}, { deviceSettings: { autoDownloadOnMobile: false } }, {}, true],
  ['20 MB on the road', { filesize: 20 * MB }, { connectivity: 'mobile' }, {}, true],
  ['more than 20 MB on the road', { filesize: 20 * MB + 1 }, { connectivity: 'mobile' }, {}, false],
  ['40 MB at home', { filesize: 40 * MB }, {}, {}, false],
  ['a picture of 40 MB at home', { filesize: 40 * MB, filename: 'a.png' }, {}, {}, true],
  ['during a sync', {}, { isSyncing: true }, {}, false],
  ['during a sync, in view', {}, { isSyncing: true }, { viewport: true }, true],
  ['nine days old', { timestamp: daysAgo(9) }, {}, {}, true],
  ['nine days and an hour old', { timestamp: daysAgo(9.05) }, {}, {}, false],
  ['old, but in view', { timestamp: daysAgo(30) }, {}, { viewport: true }, true],
  ['old, in a gallery', { timestamp: daysAgo(30) }, {}, { ignoreAge: true }, true],
  ['gone from the server', { until: daysAgo(1) }, {}, { viewport: true }, 'expired'],
  ['gone from the server, and freed here', { until: daysAgo(1), purged: true }, {}, {}, false],
])('%s', (_what, file, circumstances, options, expected) => {
  // One byte rather than none, because an unknown or zero size is refused. The case is spread
  // last, so an explicit undefined also replaces the default.
  const transfer = {
    transfer_id: 't1',
    filename: 'a.pdf',
    sender: { uri: 'b' },
    receiver: { uri: 'a' },
    filesize: 1,
    url,
    ...file,
  };
  expect(mayLoadByItself(transfer, { ...atEase, ...circumstances }, options)).toBe(expected);
});
