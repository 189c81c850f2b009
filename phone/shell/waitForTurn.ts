/** One tab at a time has a phone: two would write to the same storage. Resolves when it is this one's turn. */
export async function waitForTurn(phone: string, isTaken: () => void): Promise<void> {
  const lock = `phone-${phone}`;
  const forEver = new Promise<void>(() => undefined);
  const isMine = await new Promise<boolean>((answer) => {
    void navigator.locks.request(lock, { ifAvailable: true }, (mine) => {
      answer(mine !== null);
      return mine ? forEver : undefined;
    });
  });
  if (isMine) return;
  isTaken();
  await new Promise<void>((myTurn) => {
    void navigator.locks.request(lock, () => {
      myTurn();
      return forEver;
    });
  });
}
