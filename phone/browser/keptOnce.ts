const STORE = 'kept';

const answerOf = <Answer>(request: IDBRequest<Answer>): Promise<Answer> =>
  new Promise((ok, failed) => {
    request.onsuccess = () => ok(request.result);
    request.onerror = () => failed(request.error);
  });

/** What is made when a phone is new and then stays the same: it lies outside everything that the app can wipe. */
export async function keptOnce<Value>(name: string, make: () => Promise<Value>): Promise<Value> {
  const opening = indexedDB.open('phones', 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore(STORE);
  const database = await answerOf(opening);
  try {
    const store = (mode: IDBTransactionMode): IDBObjectStore => database.transaction(STORE, mode).objectStore(STORE);
    const kept = (await answerOf(store('readonly').get(name))) as Value | undefined;
    if (kept !== undefined) return kept;
    const made = await make(); // a transaction would end while this is awaited
    await answerOf(store('readwrite').add(made, name));
    return made;
  } finally {
    database.close();
  }
}
