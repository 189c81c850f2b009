import { importTypeScript } from './importTypeScript.mjs';

await importTypeScript('./scripts/pictures.ts');
