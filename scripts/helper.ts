import type { Plugin, ViteDevServer } from 'vite';
import { helperFor } from '../phone/helper/helper';
import { HELPER } from '../phone/run/viaHelper';

/** Of all that stands inside, the helper reaches only this server. */
export function servesHelper(server: string): Plugin {
  const help = helperFor(new URL(server).origin);
  const serve = ({ middlewares }: Pick<ViteDevServer, 'middlewares'>): void => {
    middlewares.use(HELPER, (request, response) => void help(request, response));
  };
  return { name: 'helper', configureServer: serve, configurePreviewServer: serve };
}
