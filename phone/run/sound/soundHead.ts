/** Browsers head a sound as they head a film, and then nobody who looks at a file can tell them apart. */
export function soundHead(file: Uint8Array): Uint8Array {
  const isMp4 = String.fromCharCode(...file.subarray(4, 8)) === 'ftyp';
  if (isMp4) file.set(new TextEncoder().encode('M4A '), 8);
  return file;
}
