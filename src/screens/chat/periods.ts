import type { ChatMessage } from '../../foundation/chatMessage';
import { chatOperations } from './chatOperations';
import { type Period, type Pills, periodAfterTap, periodOf, rangeOf, selectedId } from './datePills';
import { getMessageDateTags } from './dateTags';
import { filterReport } from './filterReport';

/** What comes and goes on the screen is stored or deleted by then. */
const STORED_MS = 500;

/** The conversation is narrowed to a year, a month or a day. */
export const periods = chatOperations({
  /** Then the date bar shows. */
  get _choosesPeriod(): boolean {
    const { messagesCategoryFilter, pinned, searchMessages } = this.props;
    return messagesCategoryFilter !== null || this.state.dateYear !== null || searchMessages || pinned;
  },

  get _datePills(): Pills {
    const { contactDateIndex, dateMonth, dateYear } = this.state;
    return this._pillsOf(contactDateIndex, dateYear, dateMonth);
  },

  _selectPeriod(id: string): void {
    const { days, months, years } = this._datePills;
    console.log('[dateSel]', id, 'count=', [...years, ...months, ...days].find((pill) => pill.id === id)?.count);
    void this._reloadMessages(periodAfterTap(id, this.state));
  },

  /** Reads the part of the conversation that the filters ask for: a period's messages aren't among the newest. */
  async _reloadMessages(period: Period): Promise<void> {
    const { messagesCategoryFilter: category, pinned, selectedContact } = this.props;
    if (!selectedContact) return;
    const reload = {};
    this._reload = reload;
    this.exitFocusMode();
    this.setState({ ...period, messagesLoading: true });
    const id = selectedId(period);
    console.log('[dateFetch] refetch', id ? utcRange(id) : 'no range (full window)', category ?? 'none', { pinned });
    await this.props.getMessages(selectedContact, { category, pinned, ...(id && rangeOf(id)) });
    if (this._reload === reload) this.setState({ messagesLoading: false });
  },

  /** From a gallery to all that was said on the day of one of its pictures. */
  _goToChatOnDayOfItem({ createdAt }: Pick<ChatMessage, 'createdAt'>): void {
    const { id } = getMessageDateTags(createdAt)!.day;
    if (this.props.messagesCategoryFilter === null) return void this._reloadMessages(periodOf(id));
    this._dayToShow = id;
    this.props.clearMessageCategoryFilter();
  },

  /** Counted only for whom the date bar shows them. */
  async _followDateIndex(): Promise<void> {
    const { messagesCategoryFilter: category, pinned, selectedContact } = this.props;
    const wanted = this._choosesPeriod && selectedContact ? this._indexOf(selectedContact, category, pinned) : null;
    if (wanted === this._indexFor) return;
    this._indexFor = wanted;
    if (!wanted) return this.setState({ contactDateIndex: [] });
    try {
      const contactDateIndex = await this.props.getContactDateIndex(wanted.contact, wanted.category, wanted);
      if (this._indexFor === wanted) this.setState({ contactDateIndex });
    } catch (error) {
      console.log('[dateIndex] load failed:', (error as Error).message);
    }
  },

  /** Only when it says something new. */
  _reportFilter(): void {
    const { messagesCategoryFilter: category, selectedContact } = this.props;
    const report =
      category && selectedContact
        ? filterReport({
            contact: selectedContact.uri,
            category,
            pills: this._datePills,
            period: this.state,
            shown: this.filteredMessages,
            isLoading: this.state.messagesLoading,
          })
        : null;
    if (report && report !== this._filterReport) console.log(report);
    this._filterReport = report;
  },

  _countDaysAgain(): void {
    this._stopCounting?.();
    this._stopCounting = this.owned.after(STORED_MS, () => {
      this._indexFor = null;
      void this._followDateIndex();
    });
  },
});

function utcRange(id: string): string {
  const { dateFrom, dateTo } = rangeOf(id);
  return `range=${[dateFrom, dateTo].map((time) => new Date(time * 1000).toISOString().slice(0, 10)).join('..')}`;
}
