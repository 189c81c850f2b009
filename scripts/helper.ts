import type { Plugin, PreviewServer, ViteDevServer } from 'vite';
import { helperFor, helpNearby } from '../phone/helper/helper';
import { lanAddress } from '../phone/helper/listening';
import { bridgeSockets } from '../phone/helper/socketBridge';
import { type PublicTiles, tilesFrom } from '../phone/helper/tiles';
import { LAN_ADDRESS } from '../phone/browser/lanAddress';
import { HELPER, NEARBY } from '../phone/run/viaHelper';

/** Of all that stands inside, the helper reaches only this server, and phones that have announced themselves. */
export function servesHelper(server: string, realTiles: PublicTiles | null = null): Plugin {
  const help = helperFor(new URL(server).origin);
  const answerTile = tilesFrom(realTiles);
  const serve = ({ httpServer, middlewares }: ViteDevServer | PreviewServer): void => {
    middlewares.use(HELPER, (request, response) => void help(request, response));
    middlewares.use(NEARBY, (request, response) => void helpNearby(request, response));
    middlewares.use((request, response, next) => {
      if (!answerTile(request, response)) next();
    });
    middlewares.use(LAN_ADDRESS, (_request, response) => void response.end(lanAddress()));
    if (httpServer) bridgeSockets(httpServer);
  };
  return { name: 'helper', configureServer: serve, configurePreviewServer: serve };
}
