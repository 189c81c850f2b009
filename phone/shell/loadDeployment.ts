import type { Deployment } from '../../src/platform/deployment';

/** Written by whoever serves this page, since only they know where the server is. */
export async function loadDeployment(): Promise<Deployment> {
  try {
    const answer = await fetch('/deployment.json', { cache: 'no-store' });
    if (!answer.ok) throw new Error(`status ${answer.status}`);
    const deployment = (await answer.json()) as Deployment;
    return { ...deployment, mapTiles: deployment.mapTiles || `http://localhost:${location.port}` };
  } catch (error) {
    const why = 'This page does not know where the server is: /deployment.json is missing. "npm start" serves both.';
    throw new Error(why, { cause: error });
  }
}
