import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { chatOperations } from './chatOperations';
import { MessageList } from './kit/MessageList';

export const chatLayout = chatOperations({
  _draw(): ReactNode {
    return (
      <View style={styles.screen}>
        <MessageList
          ref={this.chatListRef}
          messages={this._visibleRows(this.props.contactMessages)}
          settings={this._rowSettings()}
          renderRow={this.renderMessage}
          renderDay={this.renderDay}
          shouldUpdateRow={this.shouldUpdateMessage}
        />
        {this.customInputToolbar()}
        {this.renderEmojiPicker()}
        {this.renderDialogs()}
      </View>
    );
  },
});

const styles = StyleSheet.create({ screen: { flex: 1 } });
