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

/** A reply is reused for this long, so that a screen that checks several bans sends one request. */
const FRESH_MS = 3000;

/** Temporary bans of the signed-in user from posting, commenting, chatting or editing the profile. */
export class Bans {
  private reply?: GetBanInfoListReply;
  private fetchedAt = Number.NEGATIVE_INFINITY;
  private readonly fetching = new SingleFlight(() => this.fetch());

  constructor(
    private readonly currentUser: CurrentUserController,
    private readonly cache: LocalCacheService,
  ) {
    currentUser.onLogout(() => {
      this.reply = undefined;
      this.fetchedAt = Number.NEGATIVE_INFINITY;
      this.fetching.forget();
    });
  }

  /** Call this at start-up and when the server reports that the bans have changed. */
  refresh(): Promise<void> {
    return this.fetching.run();
  }

  /**
   * Returns the user's ban of this type, or an item whose `isBan` is false. An active ban is fetched again,
   * because the server doesn't report when a ban ends. If that request fails, the ban counts until its end
   * time.
   */
  async getBanInfo(type: UserBanType): Promise<BanInfoItem> {
    await this.restore();
    if (!this.reply || (this.find(type).isBan && !this.isFresh)) await this.refresh();
    const ban = this.find(type);
    return this.hasEnded(ban) ? create(BanInfoItemSchema) : ban;
  }

  /** Returns an active ban of any type, for actions that every ban forbids. */
  async findActive(): Promise<BanInfoItem | undefined> {
    await this.restore();
    await this.refresh();
    return this.reply?.list.find((ban) => ban.isBan && !this.hasEnded(ban));
  }

  getPostBan(): Promise<BanInfoItem> {
    return this.getBanInfo(UserBanType.BAN_POST);
  }

  getCommentBan(): Promise<BanInfoItem> {
    return this.getBanInfo(UserBanType.BAN_COMMENT);
  }

  /**
   * Returns the user's ban from chatting. Doesn't wait until the bans are loaded, because the server rejects
   * messages from banned users anyway.
   */
  async checkImBan(): Promise<BanInfoItem> {
    await this.restore();
    if (this.reply) return this.getBanInfo(UserBanType.BAN_IM);
    void this.refresh();
    return create(BanInfoItemSchema);
  }

  getProfileEditBan(): Promise<BanInfoItem> {
    return this.getBanInfo(UserBanType.BAN_UPDATE_PROFILE);
  }

  private get isFresh(): boolean {
    return performance.now() - this.fetchedAt < FRESH_MS;
  }

  /** Whether a ban from an older reply has ended since. */
  private hasEnded({ endTime }: BanInfoItem): boolean {
    return !this.isFresh && Date.parse(endTime) < Date.now();
  }

  private find(type: UserBanType): BanInfoItem {
    return this.reply?.list.find((item) => item.banType === type) ?? create(BanInfoItemSchema);
  }

  /** Loads the reply that was cached in an earlier run of the app. */
  private async restore(): Promise<void> {
    const { token } = this.currentUser;
    if (this.reply) return;
    const key = this.currentUser.userKey('_ban_info');
    const cached = await this.cache.readMessage(key, GetBanInfoListReplySchema);
    if (this.currentUser.token === token) this.reply ??= cached;
  }

  private async fetch(): Promise<void> {
    const { token } = this.currentUser;
    const reply = await User.getBanInfoList();
    if (!reply || this.currentUser.token !== token) return;
    this.reply = reply;
    this.fetchedAt = performance.now();
  }
}
