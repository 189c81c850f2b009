import type { ReactElement } from 'react';
import { View } from 'react-native';
import { PlatformToggle } from '../../core/ui/PlatformToggle';

export interface PrivacySwitchesProps {
  rejectNonContacts: boolean;
  rejectAnonymous: boolean;
  readReceipts: boolean;
  toggleRejectNonContacts(): unknown;
  toggleRejectAnonymous(): unknown;
  toggleReadReceipts(): unknown;
}

/** They act at once. */
export const PrivacySwitches = (props: PrivacySwitchesProps): ReactElement => (
  <View>
    <PlatformToggle
      label="Allow calls only from my contacts"
      value={props.rejectNonContacts}
      onValueChange={props.toggleRejectNonContacts}
    />
    {/* Nobody anonymous is a contact. */}
    {props.rejectNonContacts ? null : (
      <PlatformToggle
        label="Reject anonymous callers"
        value={props.rejectAnonymous}
        onValueChange={props.toggleRejectAnonymous}
      />
    )}
    <PlatformToggle label="Read receipts" value={props.readReceipts} onValueChange={props.toggleReadReceipts} />
  </View>
);
