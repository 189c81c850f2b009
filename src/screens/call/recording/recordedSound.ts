import type { SpectrumRecord } from '../../../foundation/spectrumRecord';

/** The phone answers in JSON. What can't be read costs only itself. */
function parsed(text: unknown): Record<string, unknown> {
  try {
    return Object(typeof text === 'string' ? JSON.parse(text) : text) as Record<string, unknown>;
  } catch {
    return {};
  }
}

export function parseLevels(text: unknown): { l: number[]; r: number[] } | null {
  const { l, r } = parsed(text);
  return Array.isArray(l) && Array.isArray(r) ? { l: l as number[], r: r as number[] } : null;
}

export function parseSpectrum(text: unknown): SpectrumRecord | null {
  const record = parsed(text);
  return record['data'] && Number(record['count']) > 0 ? (record as unknown as SpectrumRecord) : null;
}
