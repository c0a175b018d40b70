import { create } from '@bufbuild/protobuf';
import { timestampFromMs } from '@bufbuild/protobuf/wkt';
import { makeAutoObservable } from 'mobx';
import { SnsCall } from '@/api/client/sns';
import {
  CallDuration,
  type GetCallInfoByUserReply,
  GetCallInfoByUserReplySchema,
} from '@/api/schema/gen/sns/v1/sns_pb';
import { type SessionScoped, sessionHook, sessionScoped } from '@/app/session/sessionScoped';
import { nextTimestamp } from '@/app/sync/logicalClock';
import type { Lifecycle } from '@/device/lifecycle';
import { serverNow } from '@/device/serverClock';

const durationMinutes: Record<CallDuration, number> = {
  [CallDuration.HalfHour]: 30,
  [CallDuration.TwoHours]: 120,
  [CallDuration.TwentyFourHours]: 1440,
};

/**
 * The user's own Sparkle, with the time until it ends. A Sparkle is a paid promotion: while it runs, more
 * people see the user's profile. The API calls it a "call".
 */
export class CallCountdown implements SessionScoped {
  callInfo?: GetCallInfoByUserReply;
  hasFailed = false;
  remainingSeconds = 0;
  private timer?: ReturnType<typeof setInterval>;
  /** The logical time at which `callInfo` was requested. Responses to older requests are ignored. */
  private requestedAt = 0;
  private readonly removeLifecycleListener: () => void;

  constructor(lifecycle: Pick<Lifecycle, 'listen'>) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    // Load the remaining time again, because timers pause while the phone sleeps, and the server may have
    // ended the Sparkle early.
    this.removeLifecycleListener = lifecycle.listen((state) => {
      if (state === 'resumed' && this.isRunning) void this.load();
    });
  }

  get isRunning(): boolean {
    return this.remainingSeconds > 0;
  }

  /** False until the server has answered, because a Sparkle may already be running. */
  get canStart(): boolean {
    return this.callInfo !== undefined && !this.isRunning;
  }

  get countdownText(): string {
    return this.isRunning ? formatCountdown(this.remainingSeconds) : '';
  }

  async load(): Promise<GetCallInfoByUserReply | undefined> {
    this.hasFailed = false;
    const requestedAt = nextTimestamp();
    const info = await SnsCall.getCallInfoByUser();
    if (info) this.applyCallInfo(info, requestedAt);
    else this.onLoadFailed(requestedAt);
    return info;
  }

  /** Starts the countdown without waiting for the server. Call this after the user has paid for a Sparkle. */
  start(duration: CallDuration): void {
    const endTime = timestampFromMs(serverNow() + durationMinutes[duration] * 60_000);
    this.applyCallInfo(create(GetCallInfoByUserReplySchema, { hasCalling: true, endTime }));
  }

  /** Shows a newly loaded status. `requestedAt` is the logical time of its request. */
  applyCallInfo(info: GetCallInfoByUserReply, requestedAt = nextTimestamp()): void {
    if (requestedAt < this.requestedAt) return;
    this.requestedAt = requestedAt;
    this.callInfo = info;
    this.hasFailed = false;
    this.tick();
    clearInterval(this.timer);
    if (this.isRunning) this.timer = setInterval(() => this.tick(), 1000);
  }

  /** Stops the countdown when the user logs out. The Sparkle itself continues. */
  end(): void {
    clearInterval(this.timer);
    this.removeLifecycleListener();
    // Ignore responses that arrive after the logout. They would restart the timer.
    this.requestedAt = Number.POSITIVE_INFINITY;
  }

  private onLoadFailed(requestedAt: number): void {
    if (requestedAt > this.requestedAt) this.hasFailed = true;
  }

  /** Calculates the remaining time from the clock, because timers can be late. */
  private tick(): void {
    const { callInfo } = this;
    const endSeconds = callInfo?.hasCalling ? Number(callInfo.endTime?.seconds ?? 0) : 0;
    this.remainingSeconds = Math.max(Math.ceil(endSeconds - serverNow() / 1000), 0);
    if (!this.isRunning) clearInterval(this.timer);
  }
}

/** Formats a duration as "59:59", or as "01:00:00" if it is an hour or longer. */
export function formatCountdown(seconds: number): string {
  const parts = [Math.floor(seconds / 60) % 60, seconds % 60];
  if (seconds >= 3600) parts.unshift(Math.floor(seconds / 3600));
  return parts.map((part) => String(part).padStart(2, '0')).join(':');
}

export const callCountdownOf = sessionScoped(({ device }) => new CallCountdown(device.lifecycle));

export const useCallCountdown = sessionHook(callCountdownOf);
