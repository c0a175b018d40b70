import { create } from '@bufbuild/protobuf';
import { User } from '@/api/client/user';
import {
  type BanInfoItem,
  BanInfoItemSchema,
  type GetBanInfoListReply,
  GetBanInfoListReplySchema,
  UserBanType,
} from '@/api/schema/gen/user/v1/user_pb';
import type { LocalCacheService } from '../stores/LocalCacheService';
import type { CurrentUserController } from './CurrentUserController';

/** What the back end doesn't let the signed-in user do for a time: post, comment, chat or edit the profile. */
export class Bans {
  private held?: GetBanInfoListReply;
  private fetching?: Promise<void>;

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
    this.fetching ??= this.fetch().finally(() => {
      this.fetching = undefined;
    });
    return this.fetching;
  }

  /** Never nothing: an item whose `isBan` is false restricts nothing. */
  async getBanInfo(type: UserBanType): Promise<BanInfoItem> {
    if (!this.held) await this.refresh();
    this.held ??= await this.cache.readMessage(
      this.currentUser.userKey('_ban_info'),
      GetBanInfoListReplySchema,
    );
    return this.held?.list.find((item) => item.banType === type) ?? create(BanInfoItemSchema);
  }

  getPostBan = () => this.getBanInfo(UserBanType.BAN_POST);
  getCommentBan = () => this.getBanInfo(UserBanType.BAN_COMMENT);
  checkImBan = () => this.getBanInfo(UserBanType.BAN_IM);
  getProfileEditBan = () => this.getBanInfo(UserBanType.BAN_UPDATE_PROFILE);

  private async fetch(): Promise<void> {
    const { token } = this.currentUser;
    const reply = await User.getBanInfoList();
    if (reply && this.currentUser.token === token) this.held = reply;
  }
}
