/** One device of the user has removed files, and the others follow. */
export interface FilesPurge {
  id: string;
  deviceId: string | null;
  /** Of the transfers. */
  ids: string[];
}

/** Null for what is no request. */
export function parsePurge(body: unknown): FilesPurge | null {
  try {
    const { device_id, ids, purge_id } = (typeof body === 'string' ? JSON.parse(body) : body) as Record<
      string,
      unknown
    >;
    if (typeof purge_id !== 'string' || !purge_id || !Array.isArray(ids)) return null;
    return {
      id: purge_id,
      deviceId: typeof device_id === 'string' ? device_id : null,
      ids: ids.filter((id) => typeof id === 'string'),
    };
  } catch {
    return null;
  }
}
