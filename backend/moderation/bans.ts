import { UserBanType } from '@/api/schema/gen/user/v1/user_pb';
import type { Clock } from '../clock';
import type { Collection, Store } from '../storage/store';

/** "account" locks the user out completely. Each of the others blocks a single feature. */
export const banKinds = ['account', 'post', 'comment', 'im', 'profile'] as const;
export type BanKind = (typeof banKinds)[number];

export interface Ban {
  reason: string;
  /** End of the ban. Without it, the ban is permanent. */
  until?: number;
}

const featureBanTypes = [
  { kind: 'post', banType: UserBanType.BAN_POST },
  { kind: 'comment', banType: UserBanType.BAN_COMMENT },
  { kind: 'im', banType: UserBanType.BAN_IM },
  { kind: 'profile', banType: UserBanType.BAN_UPDATE_PROFILE },
] as const;

export class Bans {
  private readonly bans: Collection<Partial<Record<BanKind, Ban>>>;

  constructor(
    store: Store,
    private readonly now: Clock,
  ) {
    this.bans = store.collection('bans');
  }

  /** The user's active ban of this kind, if any. */
  of(userId: number, kind: BanKind): Ban | undefined {
    const ban = this.bans.get(userId)?.[kind];
    return ban && (ban.until === undefined || ban.until > this.now()) ? ban : undefined;
  }

  /** The user's active bans from single features. */
  featureBansOf(userId: number): (Ban & { banType: UserBanType })[] {
    return featureBanTypes.flatMap(({ kind, banType }) => {
      const ban = this.of(userId, kind);
      return ban ? [{ ...ban, banType }] : [];
    });
  }

  set(userId: number, kind: BanKind, ban: Ban | undefined): void {
    this.bans.put(userId, { ...this.bans.get(userId), [kind]: ban });
  }
}
