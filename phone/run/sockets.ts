import type { Network } from '../../src/platform/network';
import type { Identity, Listener, ListenOptions, SocketConnection, Sockets } from '../../src/platform/sockets';

export interface SocketGround {
  listen(options: ListenOptions): Promise<Listener>;
  makeIdentity(): Promise<Identity>;
}

/** Others reach the phone only over Wi-Fi, and for as long as this run of the app lasts. */
export const socketsOn = (ground: SocketGround, network: Network, over: AbortSignal): Sockets => ({
  makeIdentity: () => ground.makeIdentity(),
  async listen({ connected, ...options }) {
    const open = new Set<SocketConnection>();
    const isReachable = (): boolean => network.state().type === 'wifi';
    const cut = (): void => {
      for (const connection of open) connection.destroy();
    };
    const listener = await ground.listen({
      ...options,
      connected(connection) {
        if (!isReachable()) return connection.destroy();
        open.add(connection);
        connection.onClose(() => open.delete(connection));
        connected(connection);
      },
    });
    const following = network.onState(() => {
      if (!isReachable()) cut();
    });
    const close = (): void => {
      over.removeEventListener('abort', close);
      following.remove();
      cut();
      listener.close();
    };
    over.addEventListener('abort', close);
    if (over.aborted) close();
    return { close };
  },
});
