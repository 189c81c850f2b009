import { runnerImport } from 'vite';

await runnerImport('./scripts/bench.ts');
