import { makeAutoObservable, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/cachedReply';
import { ImChannel } from '@/api/client/im';
import { systemAccounts } from '@/api/client/systemAccounts';
import { type ChannelUser, type GetChannelInfoReply, UserStatus } from '@/api/schema/gen/im/v1/im_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';
import { type People, peopleOf } from '@/people/People';
import type { Person } from '@/people/Person';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import type { ChatContext } from './ChatContext';

/** The other person in a chat, and the user's relationship with them. */
export class ChatPartner {
  /** The server's data about the chat. Until the server answers, this is the cached reply. */
  info?: GetChannelInfoReply = undefined;
  private readonly people: People;

  constructor(private readonly context: ChatContext) {
    this.people = peopleOf(context.services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  private get user(): ChannelUser | undefined {
    return this.info?.user;
  }

  get person(): Person {
    return this.people.getByImUid(this.context.channel.channelId);
  }

  get userId(): number {
    return this.person.userId;
  }

  /** The partner's name, or a blank title if the account isn't active. */
  get title(): string {
    const { alias, nickname } = this.person;
    if (!this.hasActiveAccount) return ' ';
    return alias && alias !== nickname ? `${alias}(${nickname})` : nickname;
  }

  /** False if the partner's account was deleted or frozen. The partner's name is then hidden. */
  get hasActiveAccount(): boolean {
    return !this.user || this.user.status === UserStatus.NormalUser;
  }

  get isFrozen(): boolean {
    return this.user?.status === UserStatus.FrozenUser;
  }

  /** Whether the partner only accepts messages from verified people, and the user isn't verified. */
  get wantsVerification(): boolean {
    const { profile } = this.context.services.currentUser;
    const isSupport = profile.imUid === systemAccounts.support;
    return (this.user?.onlyAcceptVerifiedUserMsg ?? false) && !profile.isVerified && !isSupport;
  }

  /**
   * Whether the partner's privacy settings hide read receipts from the user. True until the partner's data is
   * loaded.
   */
  get hidesReadReceipts(): boolean {
    return this.user?.disableReadReceiptForStranger ?? true;
  }

  async restore(): Promise<void> {
    const cachedInfo = await cachedReply(() => ImChannel.getInfo(this.context.channel.channelId));
    runInAction(() => {
      if (cachedInfo && !this.info) this.merge(cachedInfo, FROM_CACHE);
    });
  }

  /**
   * Loads `info`, and retries until the server answers. Resolves to false if the server refuses, or if the
   * chat is closed.
   */
  async refreshUntilAnswered(): Promise<boolean> {
    const { im, signal } = this.context;
    return (await im.retryUntilAnswered(() => this.refresh(), signal)) ?? false;
  }

  /** Loads `info`. Resolves to false if the server refuses. Rejects if the server doesn't respond. */
  refresh(): Promise<boolean> {
    const { channelId } = this.context.channel;
    return this.load(() => ImChannel.getInfo(channelId, { unanswered: 'throw' }));
  }

  /** Shows the partner as blocked immediately. Resolves to false if the server refuses. */
  async block(): Promise<boolean> {
    return (await this.identify()) && this.people.block(this.userId);
  }

  async unblock(): Promise<boolean> {
    return (await this.identify()) && this.people.unblock(this.userId);
  }

  async report(): Promise<void> {
    if (!(await this.identify())) return;
    const { userId, isBlocking: isBlocked } = this.person;
    await openNamedRoute('/user_user_report', { userId, isBlocked });
  }

  /** Loads the partner's user id if it is missing. Resolves to false if the id can't be loaded. */
  async identify(): Promise<boolean> {
    if (this.userId === 0) {
      const { services, channel } = this.context;
      // Don't pass `unanswered: 'throw'` here. Without this option, the request shows its errors to the user,
      // who is waiting for the result.
      const fetchInfo = () => ImChannel.getInfo(channel.channelId);
      await new BlockingAction(services.reportError).run(() => this.load(fetchInfo));
    }
    return this.userId !== 0;
  }

  /**
   * Stores the server's reply, including the chat's settings. Stores nothing and resolves to false if there
   * is no reply, or if the chat was closed in the meantime. A logout also closes the chat, and the database
   * may then belong to the next account.
   */
  private async load(fetchInfo: () => Promise<GetChannelInfoReply | undefined>): Promise<boolean> {
    const { im, channel, signal } = this.context;
    const requestedAt = nextTimestamp();
    const info = await fetchInfo();
    if (!info || signal.aborted) return false;
    runInAction(() => this.merge(info, requestedAt));
    im.users.markLoaded(channel.channelId);
    const { stick: top, mute } = im.mutations.reconcileSettings(channel.channelId, info, requestedAt);
    await im.channels.saveChannel({ ...channel, top, mute, remoteExtra: info.extra });
    return true;
  }

  private merge(info: GetChannelInfoReply, requestedAt: number): void {
    const { name: nickname, logo: avatar, remark, user } = info;
    this.info = info;
    const { channelId: imUid } = this.context.channel;
    // All statuses after `FrozenUser` belong to deleted accounts.
    const isDeleted = user && user.status > UserStatus.FrozenUser;
    this.people.merge({ ...user, imUid, nickname, avatar, remark, isDeleted }, requestedAt);
  }
}
