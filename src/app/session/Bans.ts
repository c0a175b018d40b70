import { create } from '@bufbuild/protobuf';
import { User } from '@/api/client/user';
import {
  type BanInfoItem,
  BanInfoItemSchema,
  type GetBanInfoListReply,
  GetBanInfoListReplySchema,
  UserBanType,
} from '@/api/schema/gen/user/v1/user_pb';
import { SingleFlight } from '../SingleFlight';
import type { LocalCacheService } from '../stores/LocalCacheService';
import type { CurrentUserController } from './CurrentUserController';

/** In ms: whoever is told of his ban twice in a row waits for no server either. */
const FRESH = 3000;

/** What the back end doesn't let the signed-in user do for a time: post, comment, chat or edit the profile. */
export class Bans {
  private held?: GetBanInfoListReply;
  private heardAt = Number.NEGATIVE_INFINITY;
  private readonly fetching = new SingleFlight(() => this.fetch());

  constructor(
    private readonly currentUser: CurrentUserController,
    private readonly cache: LocalCacheService,
  ) {
    currentUser.onLogout(() => {
      this.held = undefined;
    });
  }

  /** At start, and whenever the server says that they changed. */
  refresh(): Promise<void> {
    return this.fetching.run();
  }

  /**
   * Never nothing: an item whose `isBan` is false restricts nothing. Whoever is free waits for no server. A ban may
   * have ended, and nobody tells of that: the server is asked again, and without an answer the ban's own end counts.
   */
  async getBanInfo(type: UserBanType): Promise<BanInfoItem> {
    await this.restore();
    if (!this.held || (this.find(type).isBan && !this.isFresh)) await this.refresh();
    const ban = this.find(type);
    const isOver = !this.isFresh && Date.parse(ban.endTime) < Date.now();
    return isOver ? create(BanInfoItemSchema) : ban;
  }

  /** Any ban at all: for what nobody may do who is under one. */
  async findActive(): Promise<BanInfoItem | undefined> {
    await this.restore();
    await this.refresh();
    return this.held?.list.find(({ isBan }) => isBan);
  }

  getPostBan(): Promise<BanInfoItem> {
    return this.getBanInfo(UserBanType.BAN_POST);
  }

  getCommentBan(): Promise<BanInfoItem> {
    return this.getBanInfo(UserBanType.BAN_COMMENT);
  }

  /** Nobody's message waits until the phone has heard of bans: the server takes none from somebody who is under one. */
  async checkImBan(): Promise<BanInfoItem> {
    await this.restore();
    if (this.held) return this.getBanInfo(UserBanType.BAN_IM);
    void this.refresh();
    return create(BanInfoItemSchema);
  }

  getProfileEditBan(): Promise<BanInfoItem> {
    return this.getBanInfo(UserBanType.BAN_UPDATE_PROFILE);
  }

  private get isFresh(): boolean {
    return performance.now() - this.heardAt < FRESH;
  }

  private find(type: UserBanType): BanInfoItem {
    return this.held?.list.find((item) => item.banType === type) ?? create(BanInfoItemSchema);
  }

  /** What the server said in an earlier run. */
  private async restore(): Promise<void> {
    const { token } = this.currentUser;
    if (this.held) return;
    const key = this.currentUser.userKey('_ban_info');
    const cached = await this.cache.readMessage(key, GetBanInfoListReplySchema);
    if (this.currentUser.token === token) this.held ??= cached;
  }

  private async fetch(): Promise<void> {
    const { token } = this.currentUser;
    const reply = await User.getBanInfoList();
    if (!reply || this.currentUser.token !== token) return;
    this.held = reply;
    this.heardAt = performance.now();
  }
}
