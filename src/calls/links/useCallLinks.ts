import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { jsonStore } from '../../foundation/jsonStore';
import type { CallLinksAnswer, CallLinksOperation, CallLinksParameters } from '../../nuvrartc/types';
import { type CallLink, parseCallLink, parseCallLinks } from './callLinkRules';

const NO_LINKS = 'No links yet. Press New link and give it to whom you want to be able to call you.';

export type AskForLinks = (operation: CallLinksOperation, parameters?: CallLinksParameters) => Promise<CallLinksAnswer>;

export interface Status {
  text: string;
  isError?: boolean;
}

export interface CallLinks {
  links: readonly CallLink[];
  isLoading: boolean;
  isBusy: boolean;
  status: Status | null;
  say(text: string): void;
  /** `done` hears of the link that was made or changed; not called when it failed. */
  run(
    operation: CallLinksOperation,
    parameters: CallLinksParameters,
    done: (link: CallLink | null, links: readonly CallLink[]) => void,
  ): Promise<void>;
}

/** The account's links: those seen last at once, and the server's as soon as they are here. */
export function useCallLinks(accountId: string, ask: AskForLinks): CallLinks {
  const [links, setLinks] = useState<readonly CallLink[]>([]);
  const [isLoading, setIsLoading] = useState(true);
  const [isBusy, setIsBusy] = useState(false);
  const [status, setStatus] = useState<Status | null>(null);
  const applied = useRef<string | null>(null);
  const key = accountId ? `callLinks:${accountId}` : null;

  const apply = (list: readonly CallLink[]): void => {
    const text = JSON.stringify(list);
    if (text === applied.current) return;
    applied.current = text;
    setLinks(list);
    if (key) jsonStore.set(key, list).catch(() => undefined);
  };
  const run: CallLinks['run'] = async (operation, parameters, done) => {
    setIsBusy(true);
    try {
      const answer = await ask(operation, parameters);
      const present = parseCallLinks(answer.links);
      apply(present);
      done(parseCallLink(answer.link), present);
    } catch (error) {
      setStatus({ text: (error as Error).message || 'The server did not answer', isError: true });
    }
    setIsBusy(false);
  };

  const opened = useEffectEvent(async (stored: unknown) => {
    if (Array.isArray(stored)) {
      const list = parseCallLinks(stored);
      applied.current = JSON.stringify(list);
      setLinks(list);
      setIsLoading(false);
    }
    await run('list', {}, (_, present) => {
      if (!present.length) setStatus({ text: NO_LINKS });
    });
    setIsLoading(false);
  });
  useEffect(() => {
    const stored = key ? jsonStore.get<unknown>(key).catch(() => null) : Promise.resolve(null);
    void stored.then(opened);
  }, [key]);

  return { links, isLoading, isBusy, status, say: (text) => setStatus({ text }), run };
}
