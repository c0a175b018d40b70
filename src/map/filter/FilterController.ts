import { makeAutoObservable, observable } from 'mobx';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import { nearbyFilterOf } from '../stores';
import { filterFromJson, filterToJson, isSameFilter, type UserFilter } from '../UserFilter';

/** The criteria of which somebody may choose several. */
export type ListField = 'roles' | 'relationship' | 'lookFor' | 'constellation' | 'mbti';
export type RangeName = 'age' | 'height' | 'weight';

/** A filter while it is being changed; nothing counts until it is saved. */
export class FilterController {
  readonly edited: UserFilter;

  constructor(
    private readonly services: Services,
    private readonly start: UserFilter,
  ) {
    this.edited = filterFromJson(filterToJson(start)) ?? start;
    makeAutoObservable(this, { edited: observable }, { autoBind: true, deep: false });
  }

  get isMember(): boolean {
    return this.services.currentUser.isVip;
  }

  change(changes: Partial<UserFilter>): void {
    Object.assign(this.edited, changes);
  }

  /** Only members may: others are shown how to become one. */
  changeAsMember(changes: Partial<UserFilter>): void {
    if (this.isMember) this.change(changes);
    else void openNamedRoute('/me_vip_pop');
  }

  toggle(field: ListField, value: number | string): void {
    const chosen: (number | string)[] = this.edited[field] ?? [];
    const next = chosen.includes(value) ? chosen.filter((other) => other !== value) : [...chosen, value];
    // Older apps kept a 0 for "hidden", which nobody can search for.
    const changes = { [field]: next.filter((other) => other !== 0) };
    if (field === 'roles') this.change(changes);
    else this.changeAsMember(changes);
  }

  /** Nothing when all is as it was. */
  save(): UserFilter | undefined {
    if (isSameFilter(this.edited, this.start)) return undefined;
    const saved = filterFromJson(filterToJson(this.edited))!;
    nearbyFilterOf(this.services).change(saved);
    return saved;
  }
}
