import { createRoot } from 'react-dom/client';
import { PaperProvider } from 'react-native-paper';
import { paperSettings } from '../../../src/core/ui/paperSettings';
import { LocationBubble } from '../../../src/screens/location/LocationBubble';
import { type Phone, usePhone } from '../../../src/platform/phone';

const nothing = { remove: () => undefined };
const window390 = { size: () => ({ width: 390, height: 844 }), onSize: () => nothing, appearance: () => 'light' };
usePhone({ window: window390, deployment: { mapTiles: 'http://tiles.invalid' } } as unknown as Phone);

const count = Number(new URLSearchParams(location.search).get('positions'));
/** The same way through a town, told more or less often. */
const trail = Array.from({ length: count }, (_, step) => ({
  latitude: 52.37 + Math.sin((40 * step) / count) / 200 + step / (100 * count),
  longitude: 4.9 + Math.cos((25 * step) / count) / 200,
  timestamp: 1_700_000_000_000 + step * 60_000,
}));
const message = {
  _id: 'walk',
  key: 'walk',
  contentType: '',
  createdAt: new Date(),
  direction: 'incoming' as const,
  user: {},
  metadata: {},
};

createRoot(document.querySelector('#map')!).render(
  <PaperProvider settings={paperSettings}>
    <LocationBubble
      currentMessage={message}
      metadata={{ value: trail.at(-1)! }}
      trail={trail}
      ownerName="Alice"
      peerName="Bob"
    />
  </PaperProvider>,
);
