// jsdom brings byte arrays from a realm of its own, which the encryption library and SQLite do not take for bytes. When it
// goes, it takes them along, and a phone may still be writing.
for (const name of ['ArrayBuffer', 'Int8Array', 'Uint8Array', 'Uint16Array', 'Uint32Array', 'Float64Array'] as const) {
  Object.assign(globalThis, { [name]: structuredClone(new globalThis[name](0)).constructor });
}
