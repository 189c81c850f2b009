import { type ReactElement, useEffect, useEffectEvent, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';
import { DialogWindow } from '../../core/ui/DialogWindow';
import { Icon } from '../../core/ui/Icon';
import { useModalColors } from '../../core/ui/paperTheme';
import { Belongings } from '../../foundation/belongings';
import type { Coordinates } from '../../foundation/mapLinks';
import { nearness } from '../../location/nearness';
import { PrivacyRadiusSlider } from '../../location/PrivacyRadiusSlider';
import type { ShareChoice } from '../../location/shareDialog';
import type { ShareDialog } from '../../location/state';
import { phone } from '../../platform/phone';
import { DisclaimerBox } from './DisclaimerBox';
import { awayDistance, initialOf, placeLine } from './mapTexts';
import { MeetingPlace } from './MeetingPlace';
import { OriginMap } from './OriginMap';
import { chosenOrigin, firstOrigin, followed } from './originPin';
import { ShareModes } from './ShareModes';
import {
  defaultSelectionFor,
  effectiveShare,
  isForegroundOnly,
  possibleSelection,
  type ShareMode,
  type ShareOccasion,
  withoutImpossibleMeeting,
} from './shareChoice';
import { disclaimerOf } from './shareTexts';
import { haversineMeters } from './tileGeometry';

export interface RememberedShare {
  mode: Exclude<ShareMode, 'meet'>;
  selectedInterval: number;
}

export interface ShareLocationForm
  extends ShareOccasion,
    Pick<ShareDialog, 'uri' | 'userLocation' | 'disclaimerSuppressed'> {
  /** The contact's name. */
  displayName: string | null;
  /** Null until it is known. */
  meetDestination: Coordinates | null;
  meetDestinationStatus: ShareDialog['destinationStatus'];
  myDisplayName: string;
  defaultPrivacyRadiusMeters: number;
  close(): void;
  /** Ends what the contact sees. Null when that is nothing. */
  stop: (() => void) | null;
  /** Done once the first position has left. */
  onConfirm(choice: ShareChoice): Promise<void>;
  /** The user may have given or taken a permission. */
  onRefreshPermissionLevel(): void;
  /** Looks again where the user is. */
  onLocate(): void;
  onSuppressDisclaimer(): void;
  onPersistPrivacyRadius(meters: number): void;
  onPersistShareOption(option: RememberedShare): void;
}

/** With whom the user shares their place, for how long, and from where. */
export const ShareLocationModal = ({ show, ...form }: ShareLocationForm & { show: boolean }): ReactElement => (
  <DialogWindow visible={show} onBack={form.close} onBackdropPress={form.close}>
    <ShareForm {...form} />
  </DialogWindow>
);

const LOCATE_EVERY_MS = 20_000;

/** Until the phone is found, it is looked for again. Before the user has agreed to that, nobody looks. */
function useSearch({ onLocate, permissionLevel, userLocation }: ShareLocationForm): void {
  const locate = useEffectEvent(onLocate);
  const isSearching = permissionLevel !== null && userLocation === null;
  useEffect(() => {
    if (!isSearching) return;
    const owned = new Belongings();
    owned.every(LOCATE_EVERY_MS, locate);
    return () => owned.release();
  }, [isSearching]);
}

/** What was changed in the phone's settings counts at once. */
function usePermissionLevel({ onRefreshPermissionLevel }: ShareLocationForm): void {
  const refresh = useEffectEvent(onRefreshPermissionLevel);
  useEffect(() => {
    const listening = phone.app.onState((state) => {
      if (state === 'active') refresh();
    });
    return () => listening.remove();
  }, []);
}

function ShareForm(form: ShareLocationForm): ReactElement {
  const { close, disclaimerSuppressed, meetDestination, meetMode, permissionLevel, stop, userLocation } = form;
  const [chosen, choose] = useState(() => defaultSelectionFor(form));
  const [radius, setRadius] = useState(form.defaultPrivacyRadiusMeters);
  const [isLast, setLast] = useState(true);
  const [isSharing, setSharing] = useState(false);
  const [pin, setPin] = useState(() => firstOrigin(userLocation));
  useSearch(form);
  usePermissionLevel(form);
  if (pin.fix !== userLocation) setPin(followed(pin, userLocation));
  const selection = withoutImpossibleMeeting(chosen, form);
  if (selection !== chosen) choose(selection);

  const share = effectiveShare(selection);
  const isMeeting = share.kind === 'meetingRequest';
  const isCovered = isMeeting && radius > 0 && nearness(userLocation, meetDestination, radius) === 'inside';
  const isWaiting = share.kind === 'once' && !userLocation;
  const initials = initialOf(form.myDisplayName);
  const name = form.displayName?.trim() || form.uri?.trim() || 'this contact';

  const start = async (): Promise<void> => {
    if (isSharing) return;
    const possible = possibleSelection(selection, form);
    const report: ShareChoice = {
      ...effectiveShare(possible),
      excludeOriginRadiusMeters: possible.mode === 'meet' ? radius : 0,
      manualOrigin: meetMode ? null : chosenOrigin(pin),
    };
    if (isLast) form.onSuppressDisclaimer();
    if (possible.mode === 'meet') form.onPersistPrivacyRadius(radius);
    else form.onPersistShareOption({ mode: possible.mode, selectedInterval: possible.selectedInterval });
    setSharing(true);
    await form.onConfirm(report).catch((error: Error) => console.log('[location] not shared:', error.message));
    setSharing(false);
    close();
  };
  return (
    <DialogCard
      title="Share location"
      buttons={
        <>
          <Status isCovered={isCovered} isResolving={meetMode && !meetDestination} isWaiting={isWaiting} />
          {stop && !isSharing ? (
            <DialogButton
              mode="outlined"
              label="Stop sharing"
              accessibilityLabel="Stop sharing location"
              icon="map-marker-off"
              style={styles.stop}
              onPress={stop}
            />
          ) : null}
          <DialogButton mode="outlined" label="Cancel" disabled={isSharing} onPress={close} />
          <DialogButton
            label={isSharing ? 'Sharing…' : 'Start'}
            accessibilityLabel="Share location"
            icon={isSharing ? RingedPin : 'map-marker'}
            disabled={isSharing || isWaiting || isCovered}
            onPress={() => void start()}
          />
        </>
      }
    >
      {meetMode ? (
        <>
          <MeetingPlace
            destination={meetDestination}
            status={form.meetDestinationStatus}
            userLocation={userLocation}
            radius={radius}
            initials={initials}
            caption={captionOf(meetDestination, haversineMeters(userLocation, meetDestination))}
          />
          <Text style={styles.note}>
            Share your live location with <Text style={styles.name}>{name}</Text> until both of you arrive at the
            destination above.
          </Text>
        </>
      ) : (
        <>
          <Text style={styles.with}>with {name}</Text>
          <OriginMap pin={pin} change={setPin} initials={initials} />
          <ShareModes occasion={form} selection={selection} select={choose} />
          {isForegroundOnly(permissionLevel) ? <ForegroundNotice /> : null}
        </>
      )}
      {isMeeting ? <RadiusChoice value={radius} onChange={setRadius} /> : null}
      {disclaimerSuppressed ? null : <DisclaimerBox text={disclaimerOf(share)} isLast={isLast} change={setLast} />}
    </DialogCard>
  );
}

/** "52.37000, 4.90000  •  1.5 km away" */
const captionOf = (destination: Coordinates | null, distance: number | null): string =>
  [destination && placeLine(destination), distance !== null && `${awayDistance(distance)} away`]
    .filter(Boolean)
    .join('  •  ');

interface StatusProps {
  isCovered: boolean;
  isResolving: boolean;
  isWaiting: boolean;
}

/** Beside the buttons, for it says why one can't be pressed. */
function Status({ isCovered, isResolving, isWaiting }: StatusProps): ReactElement | null {
  const { danger, textSecondary } = useModalColors();
  const text = isCovered
    ? 'Your privacy zone covers the destination — pick a smaller radius or a different destination.'
    : isResolving
      ? 'Waiting for the destination to resolve…'
      : isWaiting
        ? 'Waiting for your location…'
        : null;
  return text ? (
    <Text role="status" style={[styles.status, { color: isCovered ? danger : textSecondary }]}>
      {text}
    </Text>
  ) : null;
}

function RadiusChoice({ onChange, value }: { value: number; onChange(radius: number): void }): ReactElement {
  const { surface, textPrimary } = useModalColors();
  return (
    <PrivacyRadiusSlider
      title="Hide my location near my starting point:"
      value={value}
      onChange={onChange}
      textColor={textPrimary}
      markerFillColor={surface}
    />
  );
}

const ForegroundNotice = (): ReactElement => (
  <View style={styles.notice}>
    <Text style={styles.small}>
      Disabled options become available when Location permission is set to{' '}
      <Text style={styles.name}>{phone.device.os === 'android' ? 'Allow all the time' : 'Always'}</Text>.
    </Text>
    <DialogButton
      compact
      mode="text"
      label="Open Settings"
      accessibilityLabel="Open location settings"
      onPress={() => void phone.permissions.openSettings()}
    />
  </View>
);

const RingedPin = ({ color, size }: { color: string; size: number }): ReactElement => (
  <View style={[styles.ringed, { width: size, height: size }]}>
    <Icon name="map-marker" size={size - 6} color={color} />
    <ActivityIndicator size={size + 4} color={color} style={styles.ring} />
  </View>
);

const styles = StyleSheet.create({
  with: { fontSize: 16, lineHeight: 22, textAlign: 'center' },
  note: { fontSize: 13, lineHeight: 18, textAlign: 'center' },
  name: { fontWeight: 'bold' },
  notice: { alignItems: 'center' },
  small: { fontSize: 12, lineHeight: 16, textAlign: 'center' },
  status: { width: '100%', fontSize: 13, lineHeight: 18, textAlign: 'center' },
  stop: { width: '100%' },
  ringed: { alignItems: 'center', justifyContent: 'center' },
  ring: { position: 'absolute' },
});
