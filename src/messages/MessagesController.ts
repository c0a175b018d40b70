import { makeAutoObservable, reaction } from 'mobx';
import type { Services } from '@/app/services';
import { sessionHook, sessionScoped } from '@/app/session/sessionScoped';
import { t } from '@/app/texts/texts';
import type { ConversationItem } from '@/im/client/store/records';
import type { ImController } from '@/im/service/ImController';
import { imOf } from '@/im/service/imOf';
import { isWithPerson } from '@/im/service/systemChannels';
import { showToast } from '@/ui_kit/feedback/overlay';
import { type ConversationList, conversationsOf } from './conversations/ConversationList';
import { MessageSettings } from './MessageSettings';
import { runningSparklesOf } from './sparkle/RunningSparkles';

// These heights must match the CSS. The unit is 1/375 of the screen width.
const SEARCH_FIELD_HEIGHT = 50;
const SPARKLE_HEADER_HEIGHT = 122;
/** The height of everything above the first conversation. */
export const HEAD_HEIGHT = SEARCH_FIELD_HEIGHT + SPARKLE_HEADER_HEIGHT;
/** The height of a conversation's row. */
export const ROW_HEIGHT = 68;

/** Browsers round scroll offsets, so offsets that differ by less than this are considered equal. */
const OFFSET_TOLERANCE = 1;

/** Lets the controller scroll the list. The offsets have the same unit as `ROW_HEIGHT`. */
export interface ListScroller {
  readonly offset: number;
  readonly maxOffset: number;
  scrollTo(offset: number): void;
}

/** The promise is cached, because even a repeated `import()` is slow on some phones. */
let prepareChatModule: Promise<typeof import('@/chat/model/prepareChat') | undefined> | undefined;

/** The Messages tab: refreshes and scrolls the list of chats, and preloads a chat when the user touches it. */
export class MessagesController {
  readonly list: ConversationList;
  readonly settings: MessageSettings;
  scroller?: ListScroller;
  private readonly im: ImController;
  private readonly disposer: () => void;

  constructor(private readonly services: Services) {
    this.im = imOf(services);
    this.list = conversationsOf(services);
    this.settings = new MessageSettings(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    const { reportError } = services;
    this.disposer = reaction(
      () => this.list.deletedAccounts.hasUnreportedCleanup && services.root?.shownTab === 'chat',
      (needsToast) => needsToast && this.showCleanupToast(),
      { fireImmediately: true },
    );
    this.list.load().catch(reportError);
  }

  end(): void {
    this.disposer();
  }

  /** Whether there are new visits to the user's profile. */
  get hasVisitors(): boolean {
    return this.im.visits.count > 0;
  }

  /** Called when the user pulls the list down. */
  async refresh(): Promise<void> {
    const loadingSparkles = runningSparklesOf(this.services).load();
    await this.im.tryAgain();
    this.im.users.refresh();
    await this.list.reload();
    await loadingSparkles;
  }

  /**
   * Whether the last refresh has failed. The conversations come from the phone's database, so the request for
   * the running Sparkles (paid promotions) shows whether the server can be reached.
   */
  get failed(): boolean {
    return runningSparklesOf(this.services).list.failed;
  }

  /** Keeps the other user's data up to date while the conversation is on the screen. Returns a disposer. */
  watchPartner(key: string): () => void {
    return this.im.users.watch(() => {
      const conversation = this.list.get(key);
      return conversation && isWithPerson(conversation) ? [conversation.channelId] : [];
    });
  }

  /** Called when the user touches a conversation. Loads the chat, so that it opens without delay. */
  async prepare(conversation: ConversationItem): Promise<void> {
    if (!isWithPerson(conversation)) return;
    prepareChatModule ??= import('@/chat/model/prepareChat').catch(() => {
      prepareChatModule = undefined;
      return undefined;
    });
    (await prepareChatModule)?.prepareChat(this.services, conversation.channelId);
  }

  /** Scrolls to the next conversation with unread messages, or to the top after the last one. */
  showNextUnread(): void {
    const { list, scroller } = this;
    if (!scroller) return;
    const isUnread = (key: string) => Boolean(list.get(key)?.unreadCount);
    if (!list.keys.some(isUnread)) return;
    // The last conversations can't be scrolled to the top, because the list ends at `maxOffset`.
    const offsetOf = (row: number) => Math.min(HEAD_HEIGHT + row * ROW_HEIGHT, scroller.maxOffset);
    const isBelow = (row: number) => offsetOf(row) > scroller.offset + OFFSET_TOLERANCE;
    const nextRow = list.keys.findIndex((key, row) => isUnread(key) && isBelow(row));
    scroller.scrollTo(nextRow === -1 ? 0 : offsetOf(nextRow));
  }

  private showCleanupToast(): void {
    this.list.deletedAccounts.onCleanupReported();
    showToast(t('inactiveChatsRemoved'));
  }
}

export const messagesOf = sessionScoped((services) => new MessagesController(services));

export const useMessages = sessionHook(messagesOf);
