import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import type { ServerAccountInfo } from '../../accounts/signingIn/serverConfiguration';
import { useModalColors } from '../../core/ui/paperTheme';

export interface AccountFooterProps {
  accountInfo: ServerAccountInfo | null;
  openDeleteAccount(): void;
}

/** Where the account lives, and the way to end it. */
export function AccountFooter({ accountInfo, openDeleteAccount }: AccountFooterProps): ReactElement {
  const { danger, textSecondary } = useModalColors();
  return (
    <View style={styles.footer}>
      <Text numberOfLines={1} style={[styles.server, { color: textSecondary }]}>
        {serverLine(accountInfo?.server)}
      </Text>
      <Pressable role="button" aria-label="Delete account" onPress={openDeleteAccount} style={styles.delete}>
        <Text style={[styles.deleteText, { color: danger }]}>Delete account</Text>
      </Pressable>
    </View>
  );
}

function serverLine({ melquin_node: node, sip_proxy: proxy }: NonNullable<ServerAccountInfo['server']> = {}): string {
  if (node?.trim()) return `SIP Melquin node: ${node.trim()}`;
  return proxy?.trim() ? `SIP Proxy server: ${proxy.trim()}` : '';
}

const styles = StyleSheet.create({
  footer: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 12, width: '100%' },
  server: { flexShrink: 1, fontSize: 12, lineHeight: 16 },
  delete: { minHeight: 32, justifyContent: 'center', marginLeft: 'auto' },
  deleteText: { fontSize: 14, lineHeight: 20, textDecorationLine: 'underline' },
});
