import { makeAutoObservable, observable, runInAction } from 'mobx';
import { User } from '@/api/client/user';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import { nearbyFilterOf } from '../stores';
import {
  filterFromJson,
  filterToJson,
  isSameFilter,
  type ListName,
  type RangeName,
  type SwitchName,
  type UserFilter,
} from '../UserFilter';
import { type CriterionName, isForMembers, type Limits } from './criteria';

/** A filter while it is being changed; nothing counts until it is saved. */
export class FilterController {
  readonly edited: UserFilter;
  /** Three other types suit it. */
  ownMbti: number;

  constructor(
    private readonly services: Services,
    private readonly start: UserFilter,
  ) {
    this.edited = filterFromJson(filterToJson(start)) ?? start;
    this.ownMbti = services.store.getInt('my_mbti');
    makeAutoObservable(this, { edited: observable }, { autoBind: true, deep: false });
  }

  /** A phone on which he has just logged in doesn't know his type. */
  async ready(): Promise<void> {
    const info = this.ownMbti ? undefined : await User.getInfo();
    if (info) runInAction(() => (this.ownMbti = info.mbti));
  }

  get isMember(): boolean {
    return this.services.currentUser.isVip;
  }

  open(isOpen: boolean): void {
    this.edited.isOpen = isOpen;
  }

  turn(name: SwitchName, isOn: boolean): void {
    this.change(name, { [name]: isOn }, !isOn);
  }

  move(name: RangeName, [low, high]: Limits): void {
    this.change(name, { [`${name}Min`]: low, [`${name}Max`]: high });
  }

  choose(name: ListName, chosen: readonly (number | string)[]): void {
    this.change(name, { [name]: chosen });
  }

  toggle(name: ListName, value: number | string): void {
    const chosen: readonly (number | string)[] = this.edited[name] ?? [];
    const isChosen = chosen.includes(value);
    const next = isChosen ? chosen.filter((other) => other !== value) : [...chosen, value];
    // Older apps kept a 0 for "hidden", which nobody can search for.
    this.change(name, { [name]: next.filter((other) => other !== 0) }, isChosen);
  }

  /** Nothing when all is as it was. */
  save(): UserFilter | undefined {
    if (isSameFilter(this.edited, this.start)) return undefined;
    const saved = filterFromJson(filterToJson(this.edited))!;
    nearbyFilterOf(this.services).change(saved);
    return saved;
  }

  /** Who isn't a member any more may still take back what he asked for; who wants more is shown how to become one. */
  private change(name: CriterionName, changes: Partial<UserFilter>, takesBack = false): void {
    if (this.isMember || takesBack || !isForMembers(name)) Object.assign(this.edited, changes);
    else void openNamedRoute('/me_vip_pop');
  }
}
