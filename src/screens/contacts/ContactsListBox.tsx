import { Component, type ReactNode } from 'react';
import type { Contact } from '../../contacts/contact';
import { ConfirmActionModal } from '../../core/ui/ConfirmActionModal';
import { isConferenceUri } from '../../foundation/addresses';
import { ChatOfContact } from '../chat/ChatOfContact';
import { isDeletedMode } from '../home/homeCategories';
import { isPicking } from '../home/homeRules';
import { CARD_GAP, cardHeight, ContactCard } from './ContactCard';
import { isContactSearch, type Listed, listings } from './contactListRules';
import type { ContactsListBoxProps } from './ContactsListBoxProps';
import { deletedFolderOptions, graveyardOptions, type Options } from './deletedContactOptions';
import { EmptyList } from './EmptyList';
import { VirtualGrid } from './VirtualGrid';

/** While contacts are picked, buttons float over the end of the list. */
const ROOM_FOR_BUTTONS = 96;

/** The contacts, or the chat with the one who is selected. */
export class ContactsListBox extends Component<ContactsListBoxProps, { dialog: Options | null }> {
  override state = { dialog: null as Options | null };
  private readonly listing = listings();
  private marked: Listed[] | null = null;
  /** Where the user was in each part of the list, for the way back from a chat. */
  private readonly places = new Map<string, number>();

  override componentDidMount(): void {
    this.markRooms();
  }

  override componentDidUpdate(): void {
    this.markRooms();
    // A notification has opened a chat over the question: nobody remembers it afterwards.
    if (this.props.selectedContact && this.state.dialog) this.closeConfirmDialog();
  }

  /** Other screens ask the contact, not its address. */
  private markRooms(): void {
    if (this.props.selectedContact) return;
    const { candidates } = this.listing(this.props);
    if (candidates === this.marked) return;
    this.marked = candidates;
    for (const contact of candidates) contact.conference = isConferenceUri(contact.uri);
  }

  setTargetUri = (address: string, listed: Listed): void => {
    const { contactsFilter, setTargetUri } = this.props;
    const contact = this.contactOf(listed);
    if (contact && contactsFilter === 'deleted') void this.showDeletedContactOptions(contact);
    else if (contact && contactsFilter === 'graveyard') this.showGraveyardContactOptions(contact);
    else setTargetUri(address, contact);
  };

  private longPressed = (listed: Listed): void => {
    const contact = this.contactOf(listed);
    if (contact) this.props.onLongPressContact(contact);
  };

  /** An entry of the phone book becomes a contact when it is wanted, with its face, and its address as the list shows it. */
  private contactOf(listed: Listed): Contact | null {
    if (listed.type !== 'contact') return listed as Contact;
    const { name, photo = null, uri } = listed;
    const contact = this.props.newContactFunc(uri, name);
    return contact && { ...contact, photo, uri: isPicking(this.props) ? uri : contact.uri };
  }

  async showDeletedContactOptions(contact: Contact): Promise<void> {
    const messages = await this.props.deletedContactsMessageCount([contact.uri]).catch(() => null);
    this.ask(deletedFolderOptions(contact, messages, this.props));
  }

  showGraveyardContactOptions(contact: Contact): void {
    this.ask(graveyardOptions(contact, this.props));
  }

  private ask(options: Options): void {
    const actions = options.actions.map(({ onPress, ...action }) => ({
      ...action,
      onPress: () => {
        this.closeConfirmDialog();
        onPress?.();
      },
    }));
    this.setState({ dialog: { ...options, actions } });
  }

  closeConfirmDialog = (): void => this.setState({ dialog: null });

  /** The call history comes with what the server knows of the account. */
  private getServerHistory = (): void => void this.props.refreshAccountInfo().catch(() => undefined);

  private renderContactItem = (contact: Listed): ReactNode => {
    const { props } = this;
    const { contactsFilter, mergeKeeperId } = props;
    return (
      <ContactCard
        key={contact.id}
        contact={contact}
        setTargetUri={this.setTargetUri}
        onLongPress={this.longPressed}
        searchMode={isContactSearch(props)}
        forceUriSubtitle={isDeletedMode(contactsFilter)}
        selectMode={isPicking(props)}
        selected={props.selectedContacts.includes(contact.uri)}
        mergeWinner={props.contactSelectMode && mergeKeeperId === contact.id}
        isSharedWith={Object.hasOwn(props.activeLocationShares, contact.uri)}
        isSharing={Object.hasOwn(props.incomingLocationShareUris, contact.uri)}
        defaultDomain={props.defaultDomain}
        defaultConferenceDomain={props.defaultConferenceDomain}
        darkMode={props.dark}
        fontScale={props.fontScale}
        columns={this.columns}
        today={new Date().toDateString()}
      />
    );
  };

  private get columns(): number {
    const { isLandscape, isTablet } = this.props;
    return 1 + Number(isLandscape) + Number(isTablet);
  }

  override render(): ReactNode {
    const { props } = this;
    if (props.selectedContact) return <ChatOfContact {...props} />;
    const { rows } = this.listing(props);
    return (
      <>
        {rows.length > 0 ? (
          <VirtualGrid
            key={this.columns}
            items={rows}
            columns={this.columns}
            lineHeight={cardHeight(props.fontScale) + CARD_GAP}
            bottomSpace={isPicking(props) ? ROOM_FOR_BUTTONS : 0}
            places={this.places}
            topic={[props.targetUri, props.contactsFilter, props.periodFilter, props.contactSource].join('\n')}
            renderItem={this.renderContactItem}
            onPullDown={this.getServerHistory}
          />
        ) : (
          <EmptyList {...props} />
        )}
        <ConfirmActionModal
          visible={this.state.dialog !== null}
          {...this.state.dialog}
          onDismiss={this.closeConfirmDialog}
        />
      </>
    );
  }
}
