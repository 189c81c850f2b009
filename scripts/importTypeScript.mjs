import { createServer, createServerModuleRunner } from 'vite';

/** Runs a file of this repository, and still finds what it imports only later. Whoever ends it ends the process. */
export async function importTypeScript(file) {
  const { environments } = await createServer({
    configFile: false,
    logLevel: 'error',
    appType: 'custom',
    server: { middlewareMode: true, hmr: false, ws: false, watch: null },
    optimizeDeps: { noDiscovery: true },
  });
  return createServerModuleRunner(environments.ssr, { hmr: false }).import(file);
}
