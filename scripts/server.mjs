// The local server alone, with its controls open to other programs: node scripts/server.mjs FOLDER [PORT]
import { runnerImport } from 'vite';

const [folder, port = '0'] = process.argv.slice(2);
const { module } = await runnerImport('./server/index.ts');
const server = await module.startServer({ folder, port: Number(port), remoteControls: true });
console.log(server.url);
