import { Component, type ReactNode } from 'react';
import type { MessageListProps, MessageRow } from './MessageList';

interface MessageCellProps<Settings extends object>
  extends Pick<MessageListProps<Settings>, 'renderDay' | 'renderRow' | 'shouldUpdateRow'> {
  row: MessageRow & Settings;
}

/** A row of the list, under the line of its day when it is that day's first. */
export class MessageCell<Settings extends object> extends Component<MessageCellProps<Settings>> {
  override shouldComponentUpdate({ row, shouldUpdateRow }: MessageCellProps<Settings>): boolean {
    const drawn = this.props.row;
    return (
      row.currentMessage !== drawn.currentMessage ||
      row.previousMessage !== drawn.previousMessage ||
      row.nextMessage !== drawn.nextMessage ||
      shouldUpdateRow(drawn, row)
    );
  }

  override render(): ReactNode {
    const { renderDay, renderRow, row } = this.props;
    return (
      <>
        {beginsDay(row) ? renderDay(row) : null}
        {renderRow(row)}
      </>
    );
  }
}

const beginsDay = ({ currentMessage, previousMessage }: MessageRow): boolean =>
  previousMessage?.createdAt.toDateString() !== currentMessage.createdAt.toDateString();
