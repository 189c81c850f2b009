/*
 * Holds the state of the bar's menus and dialogs and offers the methods that change it. The
 * instance passes itself down as bar; its children read bar.props and bar.state while they render,
 * and call its methods, which are bound as arrow functions. As that reference stays the same for
 * the life of the bar, a child wrapped in React.memo with bar as its sole prop would no longer
 * follow the state.
 */
import { PureComponent, type ReactNode } from 'react';
import { type LayoutChangeEvent, StyleSheet, View } from 'react-native';
import type { Contact } from '../../contacts/contact';
import { darkMode } from '../../core/ui/darkMode';
import { phone } from '../../platform/phone';
import { BarContents } from './BarContents';
import { barSizes } from './barSizes';
import { type BarState, closedMenus, type DialogFlag, firstBarState, type MenuFlag, closedWithChat } from './barState';
import { type MenuAction, menuActions } from './menuActions';
import { NavigationBarModals } from './NavigationBarModals';
import type { NavigationBarProps } from './route';

/** Something pulses in the bar. */
const isLive = ({ callActive, shareRows }: NavigationBarProps): boolean => callActive || shareRows.length > 0;

/** The bar above the home screen: whom the screen is about, and all menus with the dialogs that they open. */
export class NavigationBar extends PureComponent<NavigationBarProps, BarState> {
  override state = firstBarState();
  /**
   * The height last reported to the owner. It is kept out of the state because a change to it
   * needs no render.
   */
  private height = 0;

  static getDerivedStateFromProps({ selectedContact }: NavigationBarProps, state: BarState): Partial<BarState> | null {
    // React calls this before each render, after setState as well as for new props, so the state
    // fits the selected contact before anything is drawn. Null leaves the state as it is.
    return closedWithChat(selectedContact, state);
  }

  override componentDidUpdate(before: NavigationBarProps, { menuVisible }: BarState): void {
    // Only the step from closed to open counts, so later updates with the menu open leave the
    // keyboard alone.
    if (this.state.menuVisible && !menuVisible) phone.keyboard.dismiss();
    // Closes the list when the last live thing ends. If a call ends while one share still runs,
    // the bar is still live and the list stays.
    if (isLive(before) && !isLive(this.props) && this.state.showActiveSharesModal) this.closeActiveShares();
    const { editContactRequest } = this.props;
    // Compared by identity: a new request object opens the editor again even for the same contact,
    // while the same object passed again does nothing.
    if (editContactRequest && editContactRequest !== before.editContactRequest)
      this.openContactEditor({ editTarget: editContactRequest.contact });
  }

  handleMenu = (action: MenuAction): void => {
    console.log('[menu] handleMenu', action);
    // The action runs before the menus close, so it still finds their flags in the state. setState
    // merges, so a dialog flag that the action turns on is kept unless closedMenus names it too.
    menuActions[action](this);
    this.setState(closedMenus);
  };

  /**
   * TypeScript cannot tell which key a computed name stands for, hence the cast. Only the named
   * flag changes.
   */
  turn = (flag: DialogFlag | MenuFlag, on: boolean): void =>
    this.setState({ [flag]: on } as Record<DialogFlag, boolean>);

  /** On the open contact, or on the user where no chat is open, unless somebody else is named. */
  openContactEditor = ({
    editTarget = null,
    showPublicKey = false,
  }: {
    editTarget?: Contact | null;
    showPublicKey?: boolean;
  } = {}): void => this.setState({ showEditContactModal: true, editTarget, showPublicKey });

  /** Without an address, everybody's. */
  showActiveShares = (activeSharesFilterUri: string | null): void =>
    this.setState({ showActiveSharesModal: true, activeSharesFilterUri });

  closeActiveShares = (): void => this.setState({ showActiveSharesModal: false, activeSharesFilterUri: null });

  /**
   * ContactDialogs prefers editTarget to the open contact even while the editor is hidden, so the
   * target is dropped together with the flag.
   */
  closeContactEditor = (): void =>
    this.setState({ showEditContactModal: false, editTarget: null, showPublicKey: false });

  /**
   * Whether this dialog shows is a prop, so its owner has to hide it, whereas backupKey belongs to
   * the bar and is reset here.
   */
  closeKeyExport = (): void => {
    this.setState({ backupKey: false });
    this.props.hideExportPrivateKeyModalFunc();
  };

  private measured = ({ nativeEvent }: LayoutChangeEvent): void => {
    const height = Math.round(nativeEvent.layout.height);
    // Zero and unchanged heights are not passed on. A layout of 55.6 is reported as 56, and a
    // later one of 56.2 rounds to the same and stays quiet, which spares the owner needless
    // updates.
    if (!height || height === this.height) return;
    this.height = height;
    this.props.onAppBarHeightChange(height);
  };

  override render(): ReactNode {
    // Returning null also unmounts every dialog below, though the flags in the state are kept. The
    // last height is kept as well, so a bar that comes back equally high reports nothing.
    const { isFolded, isTablet, searchContacts } = this.props;
    // The search needs all of the little room that there is.
    if (isFolded && searchContacts) return null;
    const { height } = barSizes(isFolded, isTablet);
    return (
      <View
        role="banner"
        onLayout={this.measured}
        style={[styles.bar, { height, backgroundColor: darkMode.getTheme().appBarBackground }]}
      >
        <BarContents bar={this} />
        <NavigationBarModals bar={this} />
      </View>
    );
  }
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center', paddingHorizontal: 4, boxShadow: '0 1px 4px rgba(0,0,0,0.3)' },
});
