import { makeAutoObservable, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/callApi';
import { ImChannel } from '@/api/client/im';
import { type ChannelUser, type GetChannelInfoReply, UserStatus } from '@/api/schema/gen/im/v1/im_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';
import { systemAccounts } from '@/im/client/systemAccounts';
import { type People, peopleOf } from '@/people/People';
import type { Person } from '@/people/Person';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import type { ChatContext } from './ChatContext';

/** The other person of a chat, and what lies between the two. */
export class ChatPartner {
  /** What the server says of the chat: the last answer at first, then a new one. */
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

  get title(): string {
    const { alias, nickname } = this.person;
    if (!this.isThere) return ' ';
    return alias && alias !== nickname ? `${alias}(${nickname})` : nickname;
  }

  /** Somebody whose account has ended, or is closed for a time, has neither a name nor a page. */
  get isThere(): boolean {
    return !this.user || this.user.status === UserStatus.NormalUser;
  }

  get isFrozen(): boolean {
    return this.user?.status === UserStatus.FrozenUser;
  }

  /** He only wants to hear from people whose faces were verified, and the user's wasn't. */
  get wantsVerification(): boolean {
    const { profile } = this.context.services.currentUser;
    const isSupport = profile.imUid === systemAccounts.support;
    return (this.user?.onlyAcceptVerifiedUserMsg ?? false) && !profile.isVerified && !isSupport;
  }

  /** He lets nobody know what he has read whom he doesn't follow. */
  get hidesReadReceipts(): boolean {
    return this.user?.disableReadReceiptForStranger ?? true;
  }

  async restore(): Promise<void> {
    const info = await cachedReply(() => ImChannel.getInfo(this.context.channel.channelId));
    runInAction(() => info && !this.info && this.show(info, FROM_CACHE));
  }

  /** The same as `refresh`, however long it takes until the server can be reached, and the chat is open. */
  async refreshUntilAnswered(): Promise<boolean> {
    const { im, signal } = this.context;
    return (await im.retryUntilAnswered(this.refresh, signal)) ?? false;
  }

  /** Asks the server. False when it refuses: what was known before still holds. Without an answer it fails, if `throwIfUnanswered`. */
  async refresh(throwIfUnanswered = true): Promise<boolean> {
    const { im, channel } = this.context;
    const requestedAt = nextTimestamp();
    const info = await ImChannel.getInfo(channel.channelId, throwIfUnanswered);
    if (!info) return false;
    runInAction(() => this.show(info, requestedAt));
    if (this.isFrozen) return true;
    im.users.markLoaded(channel.channelId);
    const { stick: top, mute } = im.mutations.reconcile(channel.channelId, info, requestedAt);
    await im.channels.saveChannel({ ...channel, top, mute, status: 1, remoteExtra: info.extra });
    return true;
  }

  // Each shows everywhere at once, and goes back when the server refuses.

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

  /** For whatever is done about him: asks who he is, if the server hasn't told yet. False when it doesn't answer. */
  async identify(): Promise<boolean> {
    const { reportError } = this.context.services;
    if (this.userId === 0) await new BlockingAction(reportError).run(() => this.refresh(false));
    return this.userId !== 0;
  }

  private show(info: GetChannelInfoReply, requestedAt: number): void {
    const { name: nickname, logo: avatar, remark, user } = info;
    this.info = info;
    const { channelId: imUid } = this.context.channel;
    const isInvalid = user && user.status > UserStatus.FrozenUser;
    this.people.merge({ ...user, imUid, nickname, avatar, remark, isInvalid }, requestedAt);
  }
}
