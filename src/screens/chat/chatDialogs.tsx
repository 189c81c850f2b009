import type { ReactNode } from 'react';
import { darkMode } from '../../core/ui/darkMode';
import { EmojiPicker } from './bubbles/EmojiPicker';
import { MessageContextMenu } from './bubbles/MessageContextMenu';
import { chatOperations } from './chatOperations';
import { DeleteMessageModal } from './DeleteMessageModal';
import { EditMessageModal } from './EditMessageModal';
import { QUICK_REACTIONS } from './quickReactions';

export const chatDialogs = chatOperations({
  /** The message menu and the dialogs that it leads to. */
  renderDialogs(): ReactNode {
    const { deletion, message } = this.state;
    return (
      <>
        <DeleteMessageModal
          deletion={deletion}
          close={this.closeDeleteMessageModal}
          contact={this.props.selectedContact}
          deleteMessageFunc={this.props.deleteMessage}
        />
        <EditMessageModal
          close={this.closeEditMessageModal}
          message={message}
          drafts={this.props.drafts}
          mediaLabels={this.mediaLabels}
          sendEditedMessage={this.sendEditedMessage}
        />
        {this.renderDeleteMediaModal()}
        {this._renderMessageMenu()}
      </>
    );
  },

  _renderMessageMenu(): ReactNode {
    const { messageMenu: menu } = this.state;
    return (
      <MessageContextMenu
        visible={menu !== null}
        message={menu?.message ?? null}
        options={menu?.options ?? []}
        reactable={menu?.reactable ?? false}
        previewImage={menu?.previewImage ?? null}
        failed={menu?.failed ?? false}
        reactions={QUICK_REACTIONS}
        isDark={darkMode.isDark()}
        onSelect={this.onMessageMenuSelect}
        onDismiss={this.closeMessageMenu}
        onReact={(emoji) => {
          this.closeMessageMenu();
          if (menu) this.quickReact(menu.message, emoji);
        }}
        onPickerOpen={() => {
          this.closeMessageMenu();
          if (menu) this.openReactionPicker(menu.message);
        }}
      />
    );
  },

  /** Stands under the list while it is open. */
  renderEmojiPicker(): ReactNode {
    return <EmojiPicker visible={this.state.emojiPickerVisible} onSelect={this.handleEmojiSelected} />;
  },
});
