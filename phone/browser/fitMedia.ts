import type { Ground } from '../Ground';

export const fitMedia: Ground['fitMedia'] = async (file) => file;
