import { compareStructural, observable, runInAction } from 'mobx';
import { FROM_CACHE, nextTimestamp } from './logicalClock';
import type { MutationQueue } from './MutationQueue';
import type { MutationName, Subject, Value } from './mutations';

/** What each choice changes about the record that it is about: `{ visible: (visible) => ({ visible }) }`. */
export type OptimisticUpdates<Entity> = {
  readonly [Name in MutationName]?: (value: Value<Name>, current: Entity) => Partial<Entity>;
};

type OptimisticUpdate<Entity> = (value: unknown, current: Entity) => Partial<Entity>;

/**
 * Things of one kind, each once, as they are known last. An answer undoes nothing that the user has chosen, or that has
 * changed otherwise, since it was asked for. A view that reads a record is drawn anew when that changes, and only then.
 */
export class EntityStore<Id extends number | string, Entity extends object> {
  private readonly entities = observable.map<Id, Entity>([], { deep: false });
  /** When a field last changed for certain. */
  private readonly changedAt = new Map<string, number>();
  private readonly optimisticUpdates: [MutationName, OptimisticUpdate<Entity>][];
  private readonly disposers: (() => void)[];

  constructor(
    private readonly mutationQueue: MutationQueue,
    optimisticUpdates: OptimisticUpdates<Entity> = {},
    private readonly onChange: (id: Id, now: Entity, before: Entity | undefined) => void = () => {},
  ) {
    this.optimisticUpdates = Object.entries(optimisticUpdates) as [MutationName, OptimisticUpdate<Entity>][];
    this.disposers = this.optimisticUpdates.map(([name, update]) =>
      mutationQueue.subscribe(name, (subject, value) => {
        const current = this.get(subject as Id);
        if (current && value !== undefined) this.patch(subject as Id, update(value, current));
      }),
    );
  }

  /** For what a page holds; the session's own end with its choices. */
  end(): void {
    for (const dispose of this.disposers) dispose();
  }

  get(id: Id): Entity | undefined {
    return this.entities.get(id);
  }

  /** Takes in what an answer tells, with the timestamp of its question. What was only `FROM_CACHE` on the phone fills gaps. */
  merge(id: Id, reply: Partial<Entity>, requestedAt = nextTimestamp()): void {
    const current = this.get(id);
    const changes = { ...reply };
    for (const [name, update] of this.optimisticUpdates) {
      const localValue = this.mutationQueue.reconcile(
        name,
        id as Subject<MutationName>,
        undefined,
        requestedAt,
      );
      if (localValue !== undefined)
        Object.assign(changes, update(localValue, { ...current, ...changes } as Entity));
    }
    for (const field of Object.keys(changes)) {
      if ((this.changedAt.get(`${id} ${field}`) ?? 0) > requestedAt) delete changes[field as keyof Entity];
    }
    this.put(id, requestedAt === FROM_CACHE ? { ...changes, ...current } : { ...current, ...changes });
  }

  /** For what has just happened, whoever did it. */
  patch(id: Id, changes: Partial<Entity>): void {
    const time = nextTimestamp();
    for (const field of Object.keys(changes)) this.changedAt.set(`${id} ${field}`, time);
    this.put(id, { ...this.get(id), ...changes });
  }

  private put(id: Id, entity: Partial<Entity>): void {
    const before = this.get(id);
    if (compareStructural(before, entity)) return;
    runInAction(() => {
      this.entities.set(id, entity as Entity);
      this.onChange(id, entity as Entity, before);
    });
  }
}
