import { create, equals } from '@bufbuild/protobuf';
import { makeAutoObservable, runInAction } from 'mobx';
import { ImChannel, ImUser } from '@/api/client/im';
import {
  type ChannelUser,
  type GetChannelInfoReply,
  GetChannelInfoReplySchema,
  UserStatus,
} from '@/api/schema/gen/im/v1/im_pb';
import { type UserMetaExtended, UserMetaExtendedSchema } from '@/api/schema/gen/user/v1/user_pb';
import { DebouncedSwitch } from '@/app/commits/DebouncedSwitch';
import { cachedPart, restorePageState } from '@/app/restore';
import type { ChannelRecord } from '@/im/client/store/records';
import { SUPPORT } from '@/im/service/systemChannels';
import type { ChatContext } from './ChatContext';

/** The other person of a chat, and what lies between the two. */
export class ChatPartner {
  /** What the server says of the chat: the last answer at first, then a new one. */
  info?: GetChannelInfoReply = undefined;
  /** The user's own name for him. */
  alias: string;
  readonly pin: DebouncedSwitch;
  readonly mute: DebouncedSwitch;

  constructor(
    private readonly context: ChatContext,
    /** As whoever opened the chat knew him. */
    readonly known: UserMetaExtended,
  ) {
    const { channelId } = context.channel;
    this.alias = known.remark;
    this.pin = new DebouncedSwitch((top) => this.save({ top }, ImUser.setTop(channelId, top)));
    this.mute = new DebouncedSwitch((mute) => this.save({ mute }, ImUser.setMute(mute, channelId)));
    makeAutoObservable<this, 'context' | 'save' | 'keepUser'>(this, {
      context: false,
      known: false,
      pin: false,
      mute: false,
      save: false,
      keepUser: false,
    });
  }

  get user(): ChannelUser | undefined {
    return this.info?.user;
  }

  get userId(): number {
    return this.user?.userId || this.known.userId;
  }

  get avatar(): string {
    return this.info?.logo || this.known.avatar;
  }

  /** His own name for himself. */
  get nickname(): string {
    return this.info?.name || this.known.nickname;
  }

  get title(): string {
    const { alias, nickname } = this;
    if (!this.isThere) return ' ';
    return alias && alias !== nickname ? `${alias}(${nickname})` : nickname;
  }

  /** Empty when he hides it, whatever was known before. */
  get distance(): string {
    const { known, user } = this;
    if (!user) return known.distance;
    return user.distance && (known.distance || user.distance);
  }

  get vipLevel(): number {
    const { vipLevel, showVip } = this.user ?? this.known;
    return showVip ? vipLevel : 0;
  }

  get isVerified(): boolean {
    return (this.user ?? this.known).isVerified;
  }

  /** Somebody whose account has ended, or is closed for a time, has neither a name nor a page. */
  get isThere(): boolean {
    return !this.user || this.user.status === UserStatus.NormalUser;
  }

  get isFrozen(): boolean {
    return this.user?.status === UserStatus.FrozenUser;
  }

  get isBlocked(): boolean {
    return this.user?.isBlocking ?? false;
  }

  /** He only wants to hear from people whose faces were verified, and the user's wasn't. */
  get wantsVerification(): boolean {
    const { profile } = this.context.services.currentUser;
    const isSupport = profile.imUid === SUPPORT;
    return (this.user?.onlyAcceptVerifiedUserMsg ?? false) && !profile.isVerified && !isSupport;
  }

  /** He lets nobody know what he has read whom he doesn't follow. */
  get readsSecretly(): boolean {
    return this.user?.disableReadReceiptForStranger ?? true;
  }

  onChannelRefreshed({ channelRemark }: ChannelRecord): void {
    this.alias = channelRemark;
  }

  onFollowerChanged(isFollower: boolean): void {
    if (this.user) this.user.isFollower = isFollower;
  }

  markBlocked(): void {
    if (this.user) this.user.isBlocking = true;
  }

  async restore(): Promise<void> {
    const part = cachedPart({
      key: `simple_by_im_${this.context.channel.channelId}`,
      schema: GetChannelInfoReplySchema,
      isUnset: () => !this.info,
      fill: (info) => this.show(info),
    });
    await restorePageState(this.context.services.cache, [part]);
  }

  /** Asks the server. False when it didn't answer: what was known before still holds. */
  async refresh(): Promise<boolean> {
    const info = await ImChannel.getInfo(this.context.channel.channelId);
    if (!info) return false;
    runInAction(() => this.show(info));
    if (this.isFrozen) return true;
    await this.keepUser(info);
    const { name, logo, remark, stick: top, mute, extra } = info;
    await this.context.im.channels.saveChannel({
      ...this.context.channel,
      channelName: name,
      channelRemark: remark,
      avatar: logo,
      top,
      mute,
      status: 1,
      remoteExtra: extra,
    });
    return true;
  }

  /** A choice that still waits is sent before the page is gone. */
  async flush(): Promise<void> {
    await Promise.all([this.pin.flush(), this.mute.flush()]);
  }

  private show(info: GetChannelInfoReply): void {
    this.info = info;
    this.alias = info.remark;
    this.pin.settle(info.stick);
    this.mute.settle(info.mute);
  }

  /** The conversation list shows him too, and may know less. */
  private async keepUser({ name, logo, remark, user }: GetChannelInfoReply): Promise<void> {
    const listed = this.context.im.users.of(this.context.channel.channelId);
    const current = create(UserMetaExtendedSchema, {
      ...(listed ?? this.known),
      avatar: logo,
      nickname: name,
      remark,
      isInvalid: false,
      ...(user && {
        userId: user.userId,
        vipLevel: user.vipLevel,
        showVip: user.showVip,
        isVerified: user.isVerified,
        distance: user.distance,
      }),
    });
    if (!listed || !equals(UserMetaExtendedSchema, listed, current)) {
      await this.context.im.users.keep(this.context.channel.channelId, current);
    }
  }

  private async save(change: Partial<ChannelRecord>, saving: Promise<boolean>): Promise<boolean> {
    const isSaved = await saving;
    if (isSaved) await this.context.im.channels.saveChannel({ ...this.context.channel, ...change });
    return isSaved;
  }
}
