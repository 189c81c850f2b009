import { useEffect, useState } from 'react';

/** The time, for a clock that shows minutes. */
export function useNow(): Date {
  const [now, setNow] = useState(() => new Date());
  useEffect(() => {
    const beat = setInterval(() => setNow(new Date()), 1000);
    return () => clearInterval(beat);
  }, []);
  return now;
}
