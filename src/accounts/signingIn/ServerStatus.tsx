import { type ReactElement, useEffect, useState } from 'react';
import { useModalColors } from '../../core/ui/paperTheme';
import { TextLink } from '../../core/ui/TextLink';
import { phone } from '../../platform/phone';
import { openServerProject } from '../pages';
import { describeServer, type ServerState } from './serverChoice';

export interface ServerStatusProps extends ServerState {
  isVerified: boolean;
}

/** How the server is, in one line. */
export function ServerStatus({ isVerified, discoveryStatus, ...server }: ServerStatusProps): ReactElement {
  const { isDark, danger } = useModalColors();
  const status = usePassingStatus(discoveryStatus, server.isDiscovering);
  const isWell = isVerified || server.isDiscovering || server.connectionState === 'ready';
  return (
    <TextLink onPress={openServerProject} color={isWell ? (isDark ? '#81C784' : '#2E7D32') : danger}>
      {describeServer({ ...server, discoveryStatus: status })}
    </TextLink>
  );
}

/** What a discovery said of itself gives way, a little later, to how the server is. */
function usePassingStatus(status: string, isDiscovering: boolean): string {
  const [past, setPast] = useState<string | null>(null);
  useEffect(() => {
    if (isDiscovering) return;
    const passing = phone.timers.after(3000, () => setPast(status));
    return () => {
      phone.timers.cancel(passing);
      setPast(null);
    };
  }, [status, isDiscovering]);
  return status === past ? '' : status;
}
