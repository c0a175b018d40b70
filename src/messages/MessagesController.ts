import { makeAutoObservable, reaction, runInAction } from 'mobx';
import { ImConversation } from '@/api/client/im';
import { SnsSetting } from '@/api/client/sns';
import { DebouncedSwitch } from '@/app/commits/DebouncedSwitch';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import { inSession, ofSession } from '@/app/session/Session';
import { t } from '@/app/texts/texts';
import { ChannelType, type ConversationItem } from '@/im/client/store/records';
import type { ImController } from '@/im/service/ImController';
import { imOf } from '@/im/service/imOf';
import { openChannel } from '@/im/service/openChannel';
import { systemChannelOf } from '@/im/service/systemChannels';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { showFaceVerifyPopup } from '@/ui_kit/dialogs/showFaceVerifyPopup';
import { hideLoading, showLoading, showToast } from '@/ui_kit/feedback/overlay';
import { type ConversationList, conversationsOf } from './conversations/ConversationList';

/** In design units: what lies above the first row, and each row. */
export const HEAD_HEIGHT = 50;
export const ROW_HEIGHT = 68;

/** The list on the screen, in design units. */
export interface ListScroller {
  readonly place: number;
  readonly furthest: number;
  scrollTo(place: number): void;
}

type PrivacySwitch = 'onlyAcceptVerifiedUserMsg' | 'disableReadReceiptForStranger';

/** The Messages tab: the conversations, and the settings that drop down over them. */
export class MessagesController {
  isPanelOpen = false;
  readonly list: ConversationList;
  readonly acceptsOnlyVerified: DebouncedSwitch;
  readonly readsSecretly: DebouncedSwitch;
  scroller?: ListScroller;
  private readonly im: ImController;
  private readonly endings: (() => void)[];

  constructor(private readonly services: Services) {
    this.im = imOf(services);
    this.list = conversationsOf(services);
    this.acceptsOnlyVerified = this.privacySwitch('onlyAcceptVerifiedUserMsg');
    this.readsSecretly = this.privacySwitch('disableReadReceiptForStranger');
    makeAutoObservable<this, 'services' | 'im' | 'endings' | 'privacySwitch'>(
      this,
      {
        services: false,
        im: false,
        endings: false,
        privacySwitch: false,
        list: false,
        acceptsOnlyVerified: false,
        readsSecretly: false,
        scroller: false,
        end: false,
      },
      { autoBind: true },
    );
    const { currentUser, device, reportError } = services;
    this.endings = [
      // A phone may end an app that was left, and a switch that shows as turned must be.
      device.lifecycle.listen(() => void this.sendSwitches()),
      reaction(
        () => currentUser.privacy,
        (privacy) => {
          this.acceptsOnlyVerified.settle(privacy.onlyAcceptVerifiedUserMsg);
          this.readsSecretly.settle(privacy.disableReadReceiptForStranger);
        },
        { fireImmediately: true },
      ),
      reaction(
        () => this.list.hasRemovedInvalid && services.root?.tabs[services.root.selectedTab]?.icon === 'chat',
        (isToBeTold) => isToBeTold && this.tellOfRemoved(),
        { fireImmediately: true },
      ),
    ];
    this.list.load().catch(reportError);
  }

  async end(): Promise<void> {
    for (const end of this.endings) end();
    await this.sendSwitches();
  }

  /** Visits to the user's profile that he hasn't seen. */
  get hasVisitors(): boolean {
    return this.im.visits.count > 0;
  }

  /** The user pulls the list down. */
  async refresh(): Promise<void> {
    await this.im.tryAgain();
    await this.list.reload();
  }

  /** A finger is on the conversation. */
  async prepare({ channelId, channelType }: ConversationItem): Promise<void> {
    if (channelType !== ChannelType.person || systemChannelOf(channelId)) return;
    const { prepareChat } = await import('@/chat/model/prepareChat');
    prepareChat(this.services, channelId);
  }

  async open(conversation: ConversationItem): Promise<void> {
    const answer = await openChannel(conversation);
    if (answer?.isDelete) await this.list.delete(conversation);
  }

  /** Goes from one conversation with unread messages to the next, and from the last one back to the top. */
  showNextUnread(): void {
    const { list, scroller } = this;
    const places = list.keys.flatMap((key, index) =>
      list.get(key)?.unreadCount ? [HEAD_HEIGHT + index * ROW_HEIGHT] : [],
    );
    if (!scroller || places.length === 0) return;
    const next = places.find((place) => place > scroller.place + 1) ?? 0;
    scroller.scrollTo(next > scroller.furthest ? 0 : next);
  }

  togglePanel(): void {
    this.isPanelOpen = !this.isPanelOpen;
  }

  async ignoreAllUnread(): Promise<void> {
    if (!(await showConfirmDialog({ title: t('ignoreAllUnread'), content: t('ignoreAllUnreadQuestion') })))
      return;
    showLoading();
    try {
      if (await this.markAllRead()) this.togglePanel();
    } finally {
      hideLoading();
    }
  }

  turnOnlyVerified(isOn: boolean): void {
    if (this.services.currentUser.profile.isVerified) this.acceptsOnlyVerified.turn(isOn);
    else void showFaceVerifyPopup(t('faceVerifyRequiredHint'));
  }

  turnSecretReading(isOn: boolean): void {
    if (this.services.currentUser.isVip) this.readsSecretly.turn(isOn);
    else void openNamedRoute('/me_vip_pop');
  }

  /** The server first: what it still counts comes back with its next answer. */
  private async markAllRead(): Promise<boolean> {
    const { im, list } = this;
    const answers = await Promise.all(
      list.unread.map(({ channelId, channelType }) => ImConversation.clearUnread(channelId, channelType)),
    );
    if (answers.includes(false)) return false;
    im.visits.set(0);
    await im.conversations.clearAllUnread();
    return true;
  }

  /** Those that still wait for the user to leave them alone. */
  private async sendSwitches(): Promise<void> {
    await Promise.all([this.acceptsOnlyVerified.flush(), this.readsSecretly.flush()]);
  }

  private tellOfRemoved(): void {
    this.list.hasRemovedInvalid = false;
    showToast(t('inactiveChatsRemoved'));
  }

  private privacySwitch(name: PrivacySwitch): DebouncedSwitch {
    return new DebouncedSwitch(async (isOn) => {
      const { privacy } = this.services.currentUser;
      const isSaved = await SnsSetting.updateUserPrivacySetting({ [name]: isOn });
      if (isSaved) {
        runInAction(() => {
          privacy[name] = isOn;
        });
      }
      return isSaved;
    });
  }
}

export const messagesOf = ofSession((services) => new MessagesController(services));

export const useMessages = inSession(messagesOf);
