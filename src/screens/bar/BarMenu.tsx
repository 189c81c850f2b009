/*
 * Draws the bar's menu button and fills its popup with entries worked out from the bar's props.
 * Which menu is open is kept in the flags of bar.state, not here. A press on an entry goes to
 * bar.turn if it opens a submenu and to bar.handleMenu otherwise, and the new state comes back
 * with the next render.
 */
import { type ReactElement, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { PopupMenu, PopupMenuDivider, PopupMenuItem } from '../../core/ui/PopupMenu';
import { BarButton } from './BarButton';
import { contactMenu, type MenuEntry, mainMenu, type Submenu, submenus } from './menuEntries';
import { contactMenuFacts, mainMenuFacts } from './menuFacts';
import type { NavigationBar } from './NavigationBar';

/**
 * The keys of submenus double as the names of flags in bar.state, so a new submenu needs a flag of
 * the same name. Object.keys is typed as string[], hence the cast.
 */
const submenuNames = Object.keys(submenus) as Submenu[];
/**
 * Object.hasOwn passes over inherited names: "toString" is no submenu, though every plain object
 * has it. The type guard lets the same action go to bar.turn or to bar.handleMenu without a cast.
 */
const isSubmenu = (action: string): action is Submenu => Object.hasOwn(submenus, action);

/** The bar's menu button, and the menu that it opens. A submenu takes the place of the main menu until it closes. */
export function BarMenu({ bar, size }: { bar: NavigationBar; size: number }): ReactElement {
  const place = useRef<View>(null);
  const { menuVisible } = bar.state;
  // If two flags are on, the first in the key order of submenus wins. menuVisible stays on beneath
  // a submenu, so one dismissal turns off the submenu and shows the main menu again, and the next
  // one closes the popup.
  const submenu = submenuNames.find((name) => bar.state[name]) ?? null;
  return (
    <>
      <View ref={place} style={styles.place}>
        <BarButton
          icon="menu"
          label="Menu"
          size={Math.round(1.4 * size)}
          onPress={() => bar.turn('menuVisible', !menuVisible)}
        />
      </View>
      <PopupMenu
        visible={menuVisible}
        anchor={place}
        label="Menu"
        onDismiss={() => bar.turn(submenu ?? 'menuVisible', false)}
      >
        <Entries key={submenu} bar={bar} submenu={submenu} />
      </PopupMenu>
    </>
  );
}

/** Looked up when the menu is open, and not before. */
function Entries({ bar, submenu }: { bar: NavigationBar; submenu: Submenu | null }): ReactElement {
  const entries = entriesOf(bar, submenu);
  return (
    <>
      {submenu ? (
        <>
          <PopupMenuItem isFirst icon="chevron-left" label="Back" onPress={() => bar.turn(submenu, false)} />
          <PopupMenuDivider />
        </>
      ) : null}
      {entries.length === 0 ? <Text style={styles.none}>Nothing to do here right now</Text> : null}
      {entries.map((entry, place) =>
        entry === 'divider' ? (
          <PopupMenuDivider key={place} />
        ) : (
          <PopupMenuItem
            key={entry.label}
            label={entry.label}
            icon={entry.icon}
            opens={isSubmenu(entry.action)}
            isFirst={place === 0 && !submenu}
            onPress={() => (isSubmenu(entry.action) ? bar.turn(entry.action, true) : bar.handleMenu(entry.action))}
          />
        ),
      )}
    </>
  );
}

function entriesOf({ props }: NavigationBar, submenu: Submenu | null): MenuEntry[] {
  // An open contact comes first: its menu is returned whatever submenu is named, and the facts for
  // the main menu are not gathered.
  if (props.selectedContact) return contactMenu(contactMenuFacts(props.selectedContact, props));
  const facts = mainMenuFacts(props);
  return submenu ? submenus[submenu](facts) : mainMenu(facts);
}

const styles = StyleSheet.create({
  /** As high as the bar: the menu hangs below it. */
  place: { alignSelf: 'stretch', justifyContent: 'center' },
  none: { padding: 16, fontSize: 14, lineHeight: 20 },
});
