import type { ReactElement } from 'react';
import { Pressable, StyleSheet, Text } from 'react-native';
import { TouchMargin } from '../../../core/ui/TouchMargin';
import type { AudioCallView } from './AudioCallView';

const talking = new Set(['accepted', 'established', 'early-media']);

/** On the avatar: others can join the call. Only people whose phones know how are asked. */
export function InviteBadge({
  callContact,
  form,
  invitation,
  reconnectingCall,
  state,
}: AudioCallView): ReactElement | null {
  const isOffered =
    talking.has(state ?? '') &&
    !reconnectingCall &&
    Boolean(callContact?.publicKey) &&
    !callContact!.tags.includes('test') &&
    (form === 'tablet' || form === 'upright');
  if (!isOffered) return null;
  const { isPending, setOpen } = invitation;
  return (
    <Pressable
      role="button"
      aria-label="Escalate to conference"
      disabled={isPending}
      onPress={() => setOpen(true)}
      style={[styles.badge, { backgroundColor: isPending ? '#FFA000' : '#1976D2' }]}
    >
      <TouchMargin by={10} />
      <Text style={styles.sign}>{isPending ? '…' : '+'}</Text>
    </Pressable>
  );
}

const SIZE = 26;
const styles = StyleSheet.create({
  badge: {
    position: 'absolute',
    right: 0,
    bottom: 0,
    width: SIZE,
    height: SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: SIZE / 2,
  },
  sign: { color: 'white', fontSize: 20, lineHeight: SIZE - 2, fontWeight: '700' },
});
