import type { Collection, Store } from '../storage/store';

export interface Group {
  id: string;
  name: string;
  /** The path of the group's picture in the object store. */
  logo: string;
  /** The members' IM uids. */
  members: string[];
}

export class Groups {
  private readonly groups: Collection<Group>;

  constructor(store: Store) {
    this.groups = store.collection('im_groups');
  }

  get(id: string): Group | undefined {
    return this.groups.get(id);
  }

  all(): Group[] {
    return [...this.groups.values()];
  }

  put(group: Group): void {
    this.groups.put(group.id, group);
  }

  of(uid: string): Group[] {
    return this.all().filter((group) => group.members.includes(uid));
  }
}
