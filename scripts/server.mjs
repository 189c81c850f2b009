// The local server alone, with its controls open to other programs: node scripts/server.mjs FOLDER [PORT]
import { importTypeScript } from './importTypeScript.mjs';

const [folder, port = '0'] = process.argv.slice(2);
const { startServer } = await importTypeScript('./server/index.ts');
const server = await startServer({ folder, port: Number(port), remoteControls: true });
console.log(server.url);
