import { observable, onBecomeObserved, reaction, runInAction, when } from 'mobx';
import { cachedReply } from '@/api/client/callApi';
import { SnsSetting } from '@/api/client/sns';
import { Backoff } from '@/api/client/untilReachable';
import { UserSetting } from '@/api/client/user';
import type { GetUserPrivacySettingResponse } from '@/api/schema/gen/sns/v1/sns_pb';
import type { GetUserSettingResp, UpdateUserSettingReq } from '@/api/schema/gen/user/v1/user_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { sessionHook, sessionScoped } from '@/app/session/sessionScoped';
import { nextTimestamp } from '@/app/sync/logicalClock';
import { MUTATION_DEBOUNCE_MS, type MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import { type SystemAccount, systemAccounts } from '@/im/client/systemAccounts';
import { membersOnly } from './membersOnly';

const userSwitches = [
  'hiddenNearby',
  'hiddenMap',
  'hiddenOnline',
  'hiddenLocation',
  'hiddenIncity',
  'HiddenLikingList',
  'pushReply',
  'pushFollow',
  'pushUnfollow',
  'pushLike',
  'pushPost',
  'pushVisit',
  'pushNewNearby',
  'openPrivateAlbum',
  'preventSaveAvatarAlbum',
  'showVip',
] as const satisfies (keyof GetUserSettingResp & keyof UpdateUserSettingReq)[];

const privacySwitches = [
  'onlyAcceptVerifiedUserMsg',
  'disableReadReceiptForStranger',
  'StealthMode',
] as const satisfies (keyof GetUserPrivacySettingResponse)[];

export type UserSwitch = (typeof userSwitches)[number];
export type SwitchName = UserSwitch | (typeof privacySwitches)[number];

/** Two services of the back end share the switches. */
const groups = {
  setting: { names: userSwitches as readonly SwitchName[], fetch: UserSetting.getUserSetting },
  privacy: { names: privacySwitches as readonly SwitchName[], fetch: SnsSetting.getUserPrivacySetting },
};

type Group = keyof typeof groups;
type States = Partial<Record<SwitchName, boolean>>;

const groupNames = ['setting', 'privacy'] as const;

const groupOf = (name: SwitchName): Group => (groups.setting.names.includes(name) ? 'setting' : 'privacy');

/** Notices that come as a conversation of their own: it is muted while they are off. */
export const noticeChannels = {
  pushReply: systemAccounts.forwards,
  pushFollow: systemAccounts.followers,
  pushLike: systemAccounts.likes,
} satisfies { [Name in SwitchName]?: SystemAccount };

export type NoticeSwitch = keyof typeof noticeChannels;

/**
 * Everything that the account can switch on and off, each held once: pages that show the same switch show the same.
 * It turns at once, and back when the server refuses. Another phone may have turned it, too: whenever a page begins
 * to show one, and when the phone is back after a time without the server, all are asked for anew. So they are when a
 * membership begins or ends, and with it what is for members.
 */
export class AccountSwitches {
  private readonly states = observable.map<SwitchName, boolean | undefined>(
    [...userSwitches, ...privacySwitches].map((name) => [name, undefined]),
  );
  private readonly mutationQueue: MutationQueue;
  private readonly refreshing = new SingleFlight(async () => {
    const requestedAt = nextTimestamp();
    const answered = await Promise.all(groupNames.map((group) => this.loadGroup(group, requestedAt)));
    if (answered.every(Boolean)) this.backoff.reset();
    // Somebody may be looking at switches that nobody knows yet.
    else void this.backoff.retry(() => this.refresh());
  });
  private readonly backoff = new Backoff();

  constructor(
    private readonly services: Services,
    private readonly signal: AbortSignal,
  ) {
    this.mutationQueue = mutationQueueOf(services);
    for (const group of groupNames) {
      this.mutationQueue.subscribe(group, (name, isOn) => this.show(group, { [name]: isOn }));
    }
    for (const name of this.states.keys()) onBecomeObserved(this.states, name, () => void this.refresh());
    reaction(
      () => [services.im.syncs, services.currentUser.isVip],
      () => void this.refresh(),
      { signal },
    );
    void this.restore();
  }

  /** Undefined as long as nobody knows. */
  isOn(name: SwitchName): boolean | undefined {
    return this.states.get(name);
  }

  /** For what can't be taken back: an app that has just started may not know yet. */
  async whenKnown(name: SwitchName): Promise<boolean | undefined> {
    if (this.isOn(name) === undefined) await when(() => this.isOn(name) !== undefined);
    return this.isOn(name);
  }

  /** Who isn't a member is offered a membership in place of a switch that is for members. */
  turn(name: SwitchName, isOn: boolean): void {
    if (isOn && membersOnly.has(name) && !this.services.currentUser.isVip)
      return void openNamedRoute('/me_vip_pop');
    void this.mutationQueue.mutate(groupOf(name), name, isOn, this.isOn(name), MUTATION_DEBOUNCE_MS);
    const notices = name in noticeChannels && noticeChannels[name as NoticeSwitch];
    if (notices) void this.mutationQueue.mutate('mute', notices, !isOn, isOn, MUTATION_DEBOUNCE_MS);
  }

  /** Several at once. False when the server refuses, undefined as long as it hasn't answered. */
  async turnOn(names: readonly UserSwitch[]): Promise<boolean | undefined> {
    const { mutationQueue } = this;
    const isTrue = (name: UserSwitch) => this.isOn(name) && !mutationQueue.pendingValue('setting', name);
    const others = names.filter((name) => !isTrue(name));
    await Promise.all(others.map((name) => mutationQueue.mutate('setting', name, true, this.isOn(name))));
    return names.every(isTrue) || (names.every((name) => this.isOn(name)) ? undefined : false);
  }

  async refresh(): Promise<void> {
    if (!this.signal.aborted) await this.refreshing.run();
  }

  private async loadGroup(group: Group, requestedAt: number): Promise<boolean> {
    const { names, fetch } = groups[group];
    const reply: States | undefined = await fetch();
    if (!reply) return false;
    const latest = names.map((name) => [
      name,
      this.mutationQueue.reconcile(group, name, reply[name], requestedAt),
    ]);
    this.show(group, Object.fromEntries(latest));
    return true;
  }

  /** What the phone remembers shows until the server has answered. */
  private async restore(): Promise<void> {
    for (const group of groupNames) {
      const { names, fetch } = groups[group];
      const cached: States | undefined = await cachedReply<object | undefined>(fetch);
      runInAction(() => {
        for (const name of names) if (this.isOn(name) === undefined) this.states.set(name, cached?.[name]);
      });
    }
  }

  private show(group: Group, states: States): void {
    runInAction(() => {
      for (const [name, isOn] of Object.entries(states)) this.states.set(name as SwitchName, isOn);
      // The user sees himself as others do.
      if (states.showVip !== undefined) this.services.currentUser.profile.showVip = states.showVip;
    });
    const known = groups[group].names.map((name) => [name, this.isOn(name)]);
    if (known.some(([, isOn]) => isOn === undefined)) return;
    const { cache, currentUser } = this.services;
    const key = group === 'setting' ? 'user_setting' : currentUser.userKey('_sns_setting');
    void cache.cacheReplyJson(key, Object.fromEntries(known));
  }
}

export const switchesOf = sessionScoped((services, signal) => new AccountSwitches(services, signal));

export const useSwitches = sessionHook(switchesOf);
