import { parseOutsideJson } from '../foundation/outsideJson';

/** A location travels as its sealed coordinates, with everything else beside them. Null for what is no JSON object. */
export function splitLocationEnvelope(text: string): { content: string; metadata: Record<string, unknown> } | null {
  const record = parseOutsideJson(text);
  if (typeof record !== 'object' || record === null || Array.isArray(record)) return null;
  const { value, ...metadata } = record as Record<string, unknown>;
  const content = typeof value === 'string' && value.trim() ? value : '';
  return { content, metadata: { ...metadata, version: '2.0' } };
}
