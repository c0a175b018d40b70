import { UserBanType } from '@/api/schema/gen/user/v1/user_pb';
import type { Clock } from '../clock';
import type { Collection, Store } from '../storage/store';

/** "account" locks the user out completely. Each of the others blocks a single feature. */
export type BanKind = 'account' | 'post' | 'comment' | 'im' | 'profile';

export interface Ban {
  reason: string;
  /** End of the ban. Without it, the ban is permanent. */
  until?: number;
}

export const banTypes: Record<Exclude<BanKind, 'account'>, UserBanType> = {
  post: UserBanType.BAN_POST,
  comment: UserBanType.BAN_COMMENT,
  im: UserBanType.BAN_IM,
  profile: UserBanType.BAN_UPDATE_PROFILE,
};

export class Bans {
  private readonly bans: Collection<Partial<Record<BanKind, Ban>>>;

  constructor(
    store: Store,
    private readonly now: Clock,
  ) {
    this.bans = store.collection('bans');
  }

  /** The ban that is in effect now, if any. */
  of(userId: number, kind: BanKind): Ban | undefined {
    const ban = this.bans.get(userId)?.[kind];
    return ban && (ban.until === undefined || ban.until > this.now()) ? ban : undefined;
  }

  set(userId: number, kind: BanKind, ban: Ban | undefined): void {
    this.bans.put(userId, { ...this.bans.get(userId), [kind]: ban });
  }
}
