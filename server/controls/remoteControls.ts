import { controlNames, type ServerControls } from './ServerControls';

/** The controls of a server in another process that was started with `remoteControls`. */
export function remoteControls(serverUrl: string): ServerControls {
  const controls = controlNames.map((name) => [
    name,
    (...values: unknown[]) => ask(`${serverUrl}/controls/${name}`, values),
  ]);
  return Object.fromEntries(controls) as ServerControls;
}

async function ask(url: string, values: unknown[]): Promise<unknown> {
  const response = await fetch(url, { method: 'POST', body: JSON.stringify(values) });
  if (!response.ok) throw new Error(`${url} answered ${response.status}: ${await response.text()}`);
  return response.json();
}
