import { runnerImport } from 'vite';

await runnerImport('./scripts/start.ts');
