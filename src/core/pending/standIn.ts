type Operation = (...values: never[]) => unknown;

/**
 * Typed stand-ins for operations that are called already but whose folder is still to come: each writes its name once
 * and answers what its callers take as "nothing there".
 */
export function standIns<Group extends Record<string, Operation>>(group: Group): Group {
  const noted = new Set<string>();
  return Object.fromEntries(
    Object.entries(group).map(([name, answer]) => [
      name,
      (...values: never[]) => {
        if (!noted.has(name)) console.info(`[pending] ${name} is not built yet`);
        noted.add(name);
        return answer(...values);
      },
    ]),
  ) as Group;
}

/** For an operation that answers at once; without an argument, one that answers nothing. */
export const answers = <Standing extends Operation>(answer?: ReturnType<Standing>): Standing =>
  (() => answer) as unknown as Standing;

/** For an operation that answers a promise. */
export const resolves = <Standing extends Operation>(answer?: Awaited<ReturnType<Standing>>): Standing =>
  (async () => answer) as unknown as Standing;
