import { reaction, when } from 'mobx';
import { Backoff } from '@/api/client/Backoff';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { onReconnect } from '@/app/session/onReconnect';
import { sessionHook, sessionScoped } from '@/app/session/sessionScoped';
import { MUTATION_DEBOUNCE_MS, type MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import { membersOnly } from './membersOnly';
import { SwitchGroup } from './SwitchGroup';
import { isNoticeSwitch, noticeChannels, type SwitchName, switchSources } from './switches';

/** All switches in the account's settings. */
export class AccountSwitches {
  private readonly groups: readonly SwitchGroup[];
  private readonly mutationQueue: MutationQueue;
  private readonly refreshing = new SingleFlight(() => this.refreshGroups());
  private readonly backoff = new Backoff();

  constructor(
    private readonly services: Services,
    private readonly signal: AbortSignal,
  ) {
    this.mutationQueue = mutationQueueOf(services);
    // Refreshes the switches when a page shows them and after a reconnect, because another device may have
    // changed them.
    const refresh = () => void this.refresh();
    this.groups = switchSources.map((source) => new SwitchGroup(services, source, refresh));
    onReconnect(services, signal, refresh);
    // Also refreshes the switches when a membership starts or ends, because the server then turns some of
    // them on or off.
    reaction(() => services.currentUser.isVip, refresh, { signal });
  }

  /** Undefined until the switch has been loaded from the cache or the server. */
  isOn(name: SwitchName): boolean | undefined {
    return this.groupOf(name).isOn(name);
  }

  /** Waits until the switch has been loaded from the cache or the server. */
  async untilLoaded(name: SwitchName): Promise<boolean | undefined> {
    // Don't call `when` if the value is known, because observing a switch makes the app refresh all switches.
    if (this.isOn(name) === undefined) await when(() => this.isOn(name) !== undefined);
    return this.isOn(name);
  }

  /** Changes a switch, or offers a membership if only members can turn it on. */
  turn(name: SwitchName, isOn: boolean): void {
    if (isOn && membersOnly.has(name) && !this.services.currentUser.isVip) {
      void openNamedRoute('/me_vip_pop');
      return;
    }
    void this.groupOf(name).change(name, isOn, MUTATION_DEBOUNCE_MS);
    // Turning on a switch for notices unmutes their channel, so `from` and `to` are inverted.
    if (isNoticeSwitch(name)) {
      void this.mutationQueue.mutate('mute', noticeChannels[name], {
        from: isOn,
        to: !isOn,
        debounceMs: MUTATION_DEBOUNCE_MS,
      });
    }
  }

  /**
   * Turns on several switches and waits for the server. The result is 'pending' if the server can't be
   * reached.
   */
  async turnOn(names: readonly SwitchName[]): Promise<'confirmed' | 'refused' | 'pending'> {
    const isPending = (name: SwitchName) => this.groupOf(name).isPending(name);
    const unconfirmed = names.filter((name) => !this.isOn(name) || isPending(name));
    await Promise.all(unconfirmed.map((name) => this.groupOf(name).change(name, true)));
    if (!names.every((name) => this.isOn(name))) return 'refused';
    return names.some(isPending) ? 'pending' : 'confirmed';
  }

  async refresh(): Promise<void> {
    if (!this.signal.aborted) await this.refreshing.run();
  }

  private async refreshGroups(): Promise<void> {
    const results = await Promise.all(this.groups.map((group) => group.refresh()));
    if (results.every(Boolean)) this.backoff.reset();
    else void this.backoff.retry(() => this.refresh());
  }

  private groupOf(name: SwitchName): SwitchGroup {
    return this.groups.find((group) => group.has(name))!;
  }
}

export const switchesOf = sessionScoped((services, signal) => new AccountSwitches(services, signal));

export const useSwitches = sessionHook(switchesOf);
