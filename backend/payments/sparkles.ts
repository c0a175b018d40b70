import { CallDuration } from '@/api/schema/gen/sns/v1/sns_pb';
import { type Clock, HOUR } from '../clock';
import type { Language } from '../formatting';
import type { Collection, Index, Store } from '../storage/store';

/** A paid boost: while it runs, more people see the user's profile. The API calls it a "call". */
export interface Sparkle {
  id: number;
  userId: number;
  /** An idempotency key from the phone, so that a repeated request isn't charged again. */
  bizId: string;
  startedAt: number;
  endsAt: number;
  /** Whether the user was notified that the boost has ended. */
  announced: boolean;
  /** Ids of the users who have seen the boosted user in a list. */
  viewers?: number[];
}

interface SparkleOffer {
  durationMs: number;
  /** The duration as users see it. */
  duration: Record<Language, string>;
  price: number;
}

export const sparkleOffers: Record<CallDuration, SparkleOffer> = {
  [CallDuration.HalfHour]: {
    durationMs: HOUR / 2,
    duration: { zh: '30分钟', en: '30 minutes' },
    price: 2,
  },
  [CallDuration.TwoHours]: {
    durationMs: 2 * HOUR,
    duration: { zh: '2小时', en: '2 hours' },
    price: 6,
  },
  [CallDuration.TwentyFourHours]: {
    durationMs: 24 * HOUR,
    duration: { zh: '24小时', en: '24 hours' },
    price: 18,
  },
};

/** The title of a purchased boost in the user's transaction history. */
export const titlesOf = ({ duration }: SparkleOffer): Record<Language, string> => ({
  zh: `呼唤 ${duration.zh}`,
  en: `Sparkle, ${duration.en}`,
});

/** Paid boosts that last a day are highlighted in lists. */
export const isHighlighted = ({ startedAt, endsAt }: Sparkle) => endsAt - startedAt >= 24 * HOUR;

export class Sparkles {
  private readonly sparkles: Collection<Sparkle>;
  private readonly byUser: Index<Sparkle>;

  constructor(
    private readonly store: Store,
    private readonly now: Clock,
  ) {
    this.sparkles = store.collection('sparkles');
    this.byUser = this.sparkles.indexBy((sparkle) => sparkle.userId);
  }

  get(id: number): Sparkle | undefined {
    return this.sparkles.get(id);
  }

  runningOf(userId: number, at = this.now()): Sparkle | undefined {
    return this.byUser.of(userId).find(({ startedAt, endsAt }) => startedAt <= at && endsAt > at);
  }

  /** Returns the running Sparkles (paid boosts), newest first. */
  running(): Sparkle[] {
    return [...this.sparkles.values()].filter(({ endsAt }) => endsAt > this.now()).reverse();
  }

  wasStarted(userId: number, bizId: string): boolean {
    return bizId !== '' && this.byUser.of(userId).some((sparkle) => sparkle.bizId === bizId);
  }

  start(userId: number, bizId: string, durationMs: number, startedAt = this.now()): Sparkle {
    const id = this.store.nextNumber('sparkle', 301);
    return this.sparkles.put(id, {
      id,
      userId,
      bizId,
      startedAt,
      endsAt: startedAt + durationMs,
      announced: false,
    });
  }

  addViewer({ id }: Sparkle, viewer: number): void {
    const { userId, viewers = [] } = this.sparkles.getExisting(id);
    if (viewer !== userId && !viewers.includes(viewer))
      this.sparkles.patch(id, { viewers: [...viewers, viewer] });
  }

  end(userId: number): void {
    const running = this.runningOf(userId);
    if (running) this.sparkles.patch(running.id, { endsAt: this.now() });
  }

  /** Returns the Sparkles (paid boosts) that have ended since the last call. */
  takeEnded(): Sparkle[] {
    const ended = [...this.sparkles.values()].filter(
      (sparkle) => !sparkle.announced && sparkle.endsAt <= this.now(),
    );
    for (const { id } of ended) this.sparkles.patch(id, { announced: true });
    return ended;
  }
}
