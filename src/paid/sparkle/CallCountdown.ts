import { create } from '@bufbuild/protobuf';
import { timestampFromMs } from '@bufbuild/protobuf/wkt';
import { makeAutoObservable, runInAction } from 'mobx';
import { SnsCall } from '@/api/client/sns';
import {
  CallDuration,
  type GetCallInfoByUserReply,
  GetCallInfoByUserReplySchema,
} from '@/api/schema/gen/sns/v1/sns_pb';
import type { Services } from '@/app/services';
import { type SessionScoped, sessionHook, sessionScoped } from '@/app/session/sessionScoped';
import { nextTimestamp } from '@/app/sync/logicalClock';
import { serverNow } from '@/device/serverClock';

const minutes: Record<CallDuration, number> = {
  [CallDuration.HalfHour]: 30,
  [CallDuration.TwoHours]: 120,
  [CallDuration.TwentyFourHours]: 1440,
};

/** The user's own Sparkle, and how long it still runs. All pages that tell of it read it here. */
export class CallCountdown implements SessionScoped {
  /** As the server told last; nothing until then. */
  callInfo?: GetCallInfoByUserReply;
  hasFailed = false;
  remainingSeconds = 0;
  private timer?: ReturnType<typeof setInterval>;
  /** When what holds was asked for. */
  private requestedAt = 0;
  private readonly endFollowing: () => void;

  constructor({ device }: Pick<Services, 'device'>) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    // Timers rest while the phone sleeps, and the server may have ended it early.
    this.endFollowing = device.lifecycle.listen((state) => {
      if (state === 'resumed' && this.isRunning) void this.load();
    });
  }

  get isRunning(): boolean {
    return this.remainingSeconds > 0;
  }

  /** One could be started: the server says that none runs, or it has ended since. */
  get canStart(): boolean {
    return this.callInfo !== undefined && !this.isRunning;
  }

  /** Empty while none runs. */
  get countdownText(): string {
    return this.isRunning ? formatCountdown(this.remainingSeconds) : '';
  }

  async load(): Promise<GetCallInfoByUserReply | undefined> {
    this.hasFailed = false;
    const requestedAt = nextTimestamp();
    const info = await SnsCall.getCallInfoByUser();
    if (info) this.applyCallInfo(info, requestedAt);
    runInAction(() => {
      this.hasFailed = !info;
    });
    return info;
  }

  /** It was paid for: it runs, whether or not the server can say so just now. */
  begin(duration: CallDuration): void {
    const endTime = timestampFromMs(serverNow() + minutes[duration] * 60_000);
    this.applyCallInfo(create(GetCallInfoByUserReplySchema, { hasCalling: true, endTime }));
  }

  /** An answer from before a Sparkle was begun says nothing of it. */
  applyCallInfo(info: GetCallInfoByUserReply, requestedAt = nextTimestamp()): void {
    if (requestedAt < this.requestedAt) return;
    this.requestedAt = requestedAt;
    this.callInfo = info;
    this.tick();
    clearInterval(this.timer);
    if (this.isRunning) this.timer = setInterval(() => this.tick(), 1000);
  }

  end(): void {
    clearInterval(this.timer);
    this.endFollowing();
  }

  /** By the clock, so that no second is lost to a timer that came late. */
  private tick(): void {
    runInAction(() => {
      const { hasCalling, endTime } = this.callInfo!;
      const left = hasCalling ? Number(endTime?.seconds ?? 0) - serverNow() / 1000 : 0;
      this.remainingSeconds = Math.max(Math.ceil(left), 0);
    });
    if (!this.isRunning) clearInterval(this.timer);
  }
}

/** 59:59, or 01:00:00 from an hour on. */
export function formatCountdown(seconds: number): string {
  const parts = [Math.floor(seconds / 60) % 60, seconds % 60];
  if (seconds >= 3600) parts.unshift(Math.floor(seconds / 3600));
  return parts.map((part) => String(part).padStart(2, '0')).join(':');
}

export const callCountdownOf = sessionScoped((services) => new CallCountdown(services));

export const useCallCountdown = sessionHook(callCountdownOf);
