import { type ReactElement, useState } from 'react';
import { useDialogMapSize } from '../../core/ui/DialogCard';
import type { Coordinates } from '../../foundation/mapLinks';
import { PreviewFrame } from './PreviewFrame';
import { StaticMap } from './StaticMap';
import { clampZoom, pickZoomToFitPoints } from './tileGeometry';

export interface DestinationMapProps {
  /** One of the two is there. */
  destination: Coordinates | null;
  userLocation: Coordinates | null;
  /** Within it, nobody sees the user. */
  radius: number;
  initials: string;
  height: number;
  caption: string;
}

/** Where to meet, and how the user stands to it. */
export function DestinationMap({
  caption,
  destination,
  height: full,
  initials,
  radius,
  userLocation,
}: DestinationMapProps): ReactElement {
  const { height, width } = useDialogMapSize(full);
  const [chosenZoom, chooseZoom] = useState<number | null>(null);
  const zoom = chosenZoom ?? pickZoomToFitPoints([destination, userLocation], undefined, width, height);
  const hidden = radius > 0 ? userLocation : null;
  return (
    <PreviewFrame
      width={width}
      height={height}
      zoom={zoom}
      onZoom={(step) => chooseZoom(clampZoom(zoom + step))}
      caption={caption}
    >
      <StaticMap
        destinationLatitude={destination?.latitude}
        destinationLongitude={destination?.longitude}
        latitude={userLocation?.latitude}
        longitude={userLocation?.longitude}
        circleCenterLatitude={hidden?.latitude}
        circleCenterLongitude={hidden?.longitude}
        circleRadiusMeters={radius}
        ownerInitials={initials}
        mapWidth={width}
        mapHeight={height}
        zoom={zoom}
      />
    </PreviewFrame>
  );
}
