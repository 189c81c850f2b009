import type { Files } from '../../src/platform/files';
import type { Run } from '../Run';
import { fromBase64, fromUtf8, toBase64, toUtf8 } from './encoding';
import type { PhoneFiles } from './PhoneFiles';
import { ROOTS } from './paths';
import { viewUrl } from './viewUrls';

export const filesFacility = (files: PhoneFiles, run: Run): Files => ({
  ...ROOTS,
  exists: (path) => files.exists(path),
  stat: (path) => files.stat(path),
  list: (path) => files.list(path),
  names: (path) => files.names(path),
  makeFolder: (path) => files.makeFolder(path),
  copy: (from, to) => files.copy(from, to),
  move: (from, to) => files.move(from, to),
  remove: (path) => files.remove(path),
  freeSpace: () => files.freeSpace(),
  readText: async (path) => fromUtf8(await files.bytes(path)),
  writeText: (path, text) => files.write(path, toUtf8(text)),
  appendText: (path, text) => files.append(path, toUtf8(text)),
  readBase64: async (path, length, offset) => toBase64(await files.bytes(path, length, offset)),
  writeBase64: async (path, base64) => files.write(path, fromBase64(base64)),
  readBytes: (path, length, offset) => files.bytes(path, length, offset),
  writeBytes: (path, bytes, offset) =>
    offset === undefined ? files.write(path, bytes) : files.overwrite(path, bytes, offset),
  viewUrl: async (path) => viewUrl(await files.read(path), path, run),
});
