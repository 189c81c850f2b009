import { type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton, Text } from 'react-native-paper';
import { fixedWidthFont } from '../../core/ui/fixedWidthFont';
import { Icon } from '../../core/ui/Icon';
import { MiddleText } from '../../core/ui/MiddleText';
import { useModalColors } from '../../core/ui/paperTheme';
import { useBelongings } from '../../core/ui/screen';
import { phone } from '../../platform/phone';

const MARK_SHOWN_MS = 2000;

/** The number of a request, for a mail to the people who run the server. */
export function RequestId({ id }: { id: string }): ReactElement {
  const { textPrimary, textSecondary, divider, isDark } = useModalColors();
  const [isCopied, setCopied] = useState(false);
  const owned = useBelongings();

  function copy(): void {
    phone.sharing.copyText(id);
    setCopied(true);
    owned.after(MARK_SHOWN_MS, () => setCopied(false));
  }

  return (
    <View style={[styles.box, { borderColor: isDark ? textSecondary : divider }]}>
      <View style={styles.texts}>
        <Text style={[styles.label, { color: textSecondary }]}>Request ID</Text>
        <MiddleText style={[styles.id, fixedWidthFont(), { color: textPrimary }]}>{id}</MiddleText>
      </View>
      {isCopied ? <Icon name="check" size={20} color={isDark ? '#81C784' : '#2E7D32'} /> : null}
      <IconButton icon="content-copy" size={20} accessibilityLabel="Copy request ID" onPress={copy} />
    </View>
  );
}

const styles = StyleSheet.create({
  box: { flexDirection: 'row', alignItems: 'center', paddingLeft: 12, borderWidth: 1, borderRadius: 8 },
  texts: { flex: 1 },
  label: { fontSize: 12, lineHeight: 16 },
  id: { fontSize: 13, lineHeight: 18 },
});
