/*
 * Draws the menu button of the navigation bar and the popup that hangs from it. Which menu is open
 * is kept in the bar's state, not here: presses go to the bar, and the entries are worked out from
 * its props when they are drawn. An entry that names a submenu opens it, and the bar handles the
 * others.
 */
import { type ReactElement, useRef } from 'react';
import { StyleSheet, type View } from 'react-native';
import { Text } from 'react-native-paper';
import { PopupMenu, PopupMenuItem } from '../../core/ui/PopupMenu';
import { Separator } from '../../core/ui/Separator';
import { BarButton } from './BarButton';
import { contactMenu, type MenuEntry, mainMenu, type Submenu, submenus } from './menuEntries';
import { contactMenuFacts, mainMenuFacts } from './menuFacts';
import type { NavigationBar } from './NavigationBar';

const submenuNames = Object.keys(submenus) as Submenu[];
/**
 * Asks for own keys only, so an action named like something every object inherits is not taken for
 * a submenu.
 */
const isSubmenu = (action: string): action is Submenu => Object.hasOwn(submenus, action);

/** The bar's menu button, and the menu that it opens. A submenu takes the place of the main menu until it closes. */
export function BarMenu({ bar, size }: { bar: NavigationBar; size: number }): ReactElement {
  const button = useRef<View>(null);
  const { menuVisible } = bar.state;
  // Each submenu has a flag of its own name in the bar's state, and the first one set wins.
  // Dismissing turns off that flag and leaves menuVisible alone, so the main menu returns before
  // the popup closes.
  const submenu = submenuNames.find((name) => bar.state[name]) ?? null;
  return (
    <>
      <BarButton
        ref={button}
        icon="menu"
        label="Menu"
        size={Math.round(1.4 * size)}
        onPress={() => bar.turn('menuVisible', !menuVisible)}
      />
      <PopupMenu
        visible={menuVisible}
        anchor={button}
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
  // Labels serve as keys below, so they must differ within one menu. Dividers have no label and go
  // by their place.
  const entries = entriesOf(bar, submenu);
  return (
    <>
      {submenu ? <PopupMenuItem icon="chevron-left" label="Back" onPress={() => bar.turn(submenu, false)} /> : null}
      {entries.length === 0 ? <Text style={styles.none}>Nothing to do here during a call</Text> : null}
      {entries.map((entry, place) =>
        entry === 'divider' ? (
          <Separator key={place} />
        ) : (
          <PopupMenuItem
            key={entry.label}
            label={entry.label}
            icon={entry.icon}
            opens={isSubmenu(entry.action)}
            onPress={() => (isSubmenu(entry.action) ? bar.turn(entry.action, true) : bar.handleMenu(entry.action))}
          />
        ),
      )}
    </>
  );
}

/**
 * A selected contact decides first: its own menu is shown, whichever submenu is asked for.
 */
function entriesOf({ props }: NavigationBar, submenu: Submenu | null): MenuEntry[] {
  if (props.selectedContact) return contactMenu(contactMenuFacts(props.selectedContact, props));
  const facts = mainMenuFacts(props);
  return submenu ? submenus[submenu](facts) : mainMenu(facts);
}

const styles = StyleSheet.create({ none: { padding: 16, fontSize: 14, lineHeight: 20 } });
