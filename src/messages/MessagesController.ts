import { makeAutoObservable, reaction } from 'mobx';
import type { Services } from '@/app/services';
import { sessionHook, sessionScoped } from '@/app/session/sessionScoped';
import { t } from '@/app/texts/texts';
import type { ConversationItem } from '@/im/client/store/records';
import type { ImController } from '@/im/service/ImController';
import { imOf } from '@/im/service/imOf';
import { isWithPerson } from '@/im/service/systemChannels';
import { type AccountSwitches, switchesOf } from '@/settings/switches/AccountSwitches';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { showFaceVerifyPopup } from '@/ui_kit/dialogs/showFaceVerifyPopup';
import { showToast } from '@/ui_kit/feedback/overlay';
import { type ConversationList, conversationsOf } from './conversations/ConversationList';
import { sparkleCallersOf } from './sparkle/SparkleCallers';

/** In design units: what lies above the first row (the search and the Sparkles), and each row. */
export const HEAD_HEIGHT = 172;
export const ROW_HEIGHT = 68;

/** The list on the screen, in design units. */
export interface ListScroller {
  readonly place: number;
  readonly furthest: number;
  scrollTo(place: number): void;
}

/** Kept: to import code once more takes a slow phone as long as a finger rests, even if it is there. */
let chats: Promise<typeof import('@/chat/model/prepareChat') | undefined> | undefined;

/** The Messages tab: the conversations, and the settings that drop down over them. */
export class MessagesController {
  isPanelOpen = false;
  readonly list: ConversationList;
  scroller?: ListScroller;
  private readonly im: ImController;
  private readonly switches: AccountSwitches;
  private readonly stopTelling: () => void;

  constructor(private readonly services: Services) {
    this.im = imOf(services);
    this.list = conversationsOf(services);
    this.switches = switchesOf(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    const { reportError } = services;
    this.stopTelling = reaction(
      () => this.list.hasHiddenDeletedAccounts && services.root?.shownTab === 'chat',
      (isToBeTold) => isToBeTold && this.tellOfHidden(),
      { fireImmediately: true },
    );
    this.list.load().catch(reportError);
  }

  end(): void {
    this.stopTelling();
  }

  /** Visits to the user's profile that he hasn't seen. */
  get hasVisitors(): boolean {
    return this.im.visits.count > 0;
  }

  /** The user pulls the list down. */
  async refresh(): Promise<void> {
    const request = sparkleCallersOf(this.services).load();
    await this.im.tryAgain();
    void this.im.users.refresh();
    await this.list.reload();
    await request;
  }

  /** Over a line on which the server doesn't answer no new messages come, either. */
  get failed(): boolean {
    return sparkleCallersOf(this.services).callers.failed;
  }

  /** A finger is on the conversation. */
  async prepare(conversation: ConversationItem): Promise<void> {
    if (!isWithPerson(conversation)) return;
    chats ??= import('@/chat/model/prepareChat').catch(() => {
      chats = undefined;
      return undefined;
    });
    (await chats)?.prepareChat(this.services, conversation.channelId);
  }

  /** Goes from one conversation with unread messages to the next, and from the last one back to the top. */
  showNextUnread(): void {
    const { list, scroller } = this;
    const places = list.keys.flatMap((key, index) =>
      list.get(key)?.unreadCount ? [HEAD_HEIGHT + index * ROW_HEIGHT] : [],
    );
    if (!scroller || places.length === 0) return;
    const { place: here, furthest } = scroller;
    // Those on the last screen show together, at the list's end.
    scroller.scrollTo(
      places.map((place) => Math.min(place, furthest)).find((place) => place > here + 1) ?? 0,
    );
  }

  get acceptsOnlyVerified(): boolean | undefined {
    return this.switches.isOn('onlyAcceptVerifiedUserMsg');
  }

  get hidesReadReceipts(): boolean | undefined {
    return this.switches.isOn('disableReadReceiptForStranger');
  }

  togglePanel(): void {
    this.isPanelOpen = !this.isPanelOpen;
  }

  async ignoreAllUnread(): Promise<void> {
    if (!(await showConfirmDialog({ title: t('ignoreAllUnread'), content: t('ignoreAllUnreadQuestion') })))
      return;
    const { im, list } = this;
    im.visits.set(0);
    this.togglePanel();
    await im.markAllRead(list.unread);
  }

  turnOnlyVerified(isOn: boolean): void {
    const { isVerified } = this.services.currentUser.profile;
    // A new avatar ends the verification, and the switch stays on.
    if (isVerified || !isOn) this.switches.turn('onlyAcceptVerifiedUserMsg', isOn);
    else void showFaceVerifyPopup(t('faceVerifyRequiredHint'));
  }

  turnSecretReading(isOn: boolean): void {
    this.switches.turn('disableReadReceiptForStranger', isOn);
  }

  private tellOfHidden(): void {
    this.list.hasHiddenDeletedAccounts = false;
    showToast(t('inactiveChatsRemoved'));
  }
}

export const messagesOf = sessionScoped((services) => new MessagesController(services));

export const useMessages = sessionHook(messagesOf);
