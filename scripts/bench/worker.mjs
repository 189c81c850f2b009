import { parentPort, workerData } from 'node:worker_threads';
import { runnerImport } from 'vite';

const { module } = await runnerImport(workerData);

async function reply({ id, given }) {
  try {
    parentPort.postMessage({ id, answer: await module.answer(...given) });
  } catch (error) {
    parentPort.postMessage({ id, error });
  }
}
parentPort.on('message', (call) => void reply(call));
