import { importTypeScript } from './importTypeScript.mjs';

await importTypeScript('./scripts/start.ts');
