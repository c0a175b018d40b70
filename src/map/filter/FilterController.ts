import { makeAutoObservable, observable, runInAction, toJS } from 'mobx';
import { User } from '@/api/client/user';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import { nearbyFilterOf } from '../stores';
import { isSameFilter, type UserFilter } from '../UserFilter';
import {
  type CriterionName,
  type Limits,
  type ListName,
  type RangeName,
  requiresMembership,
  type SwitchName,
} from './criteria';

/** Edits a copy of the filter. The map and the lists use the copy after `save`. */
export class FilterController {
  readonly edited: UserFilter;
  /** The user's personality type. The page marks the types that are compatible with it. */
  ownMbti: number;

  constructor(
    private readonly services: Services,
    private readonly original: UserFilter,
  ) {
    this.edited = { ...original };
    this.ownMbti = services.store.getInt('my_mbti');
    makeAutoObservable(this, { edited: observable }, { autoBind: true, deep: false });
  }

  /** Loads the user's personality type if it isn't stored on this phone yet. */
  async ready(): Promise<void> {
    if (this.ownMbti !== 0) return;
    const info = await User.getInfo();
    if (!info) return;
    runInAction(() => {
      this.ownMbti = info.mbti;
    });
  }

  get isMember(): boolean {
    return this.services.currentUser.isVip;
  }

  setOpen(isOpen: boolean): void {
    this.edited.isOpen = isOpen;
  }

  setSwitch(name: SwitchName, isOn: boolean): void {
    this.change(name, { [name]: isOn }, { isRemoval: !isOn });
  }

  setRange(name: RangeName, [low, high]: Limits): void {
    this.change(name, { [`${name}Min`]: low, [`${name}Max`]: high });
  }

  setList(name: ListName, chosen: readonly (number | string)[]): void {
    this.change(name, { [name]: chosen });
  }

  toggle(name: ListName, value: number | string): void {
    const chosen: readonly (number | string)[] = this.edited[name] ?? [];
    const isChosen = chosen.includes(value);
    const next = isChosen ? chosen.filter((other) => other !== value) : [...chosen, value];
    // Remove 0, which older versions of the app stored for "hidden". The server can't search for this value.
    this.change(name, { [name]: next.filter((other) => other !== 0) }, { isRemoval: isChosen });
  }

  /** Returns undefined if the user hasn't changed anything. */
  save(): UserFilter | undefined {
    if (isSameFilter(this.edited, this.original)) return undefined;
    const saved = toJS(this.edited);
    nearbyFilterOf(this.services).change(saved);
    return saved;
  }

  /**
   * If a user without a membership selects a criterion for members, opens the page that sells memberships.
   * Former members can still turn such criteria off.
   */
  private change(name: CriterionName, changes: Partial<UserFilter>, { isRemoval = false } = {}): void {
    if (this.isMember || isRemoval || !requiresMembership(name)) Object.assign(this.edited, changes);
    else void openNamedRoute('/me_vip_pop');
  }
}
