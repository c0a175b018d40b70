import { compareStructural, observable, runInAction } from 'mobx';
import { FROM_CACHE, nextTimestamp } from './logicalClock';
import type { MutationQueue } from './MutationQueue';
import type { MutationName, Subject, Value } from './mutations';

/**
 * Maps each mutation to the fields that it changes in the record, as in
 * `{ visible: (visible) => ({ visible }) }`.
 */
export type OptimisticUpdates<Entity> = {
  readonly [Name in MutationName]?: (value: Value<Name>, current: Entity) => Partial<Entity>;
};

type OptimisticUpdate<Entity> = (value: unknown, current: Entity) => Partial<Entity>;

/**
 * Stores the records of one kind by id. A response never overwrites a change that was made after the request
 * was sent. Views re-render only if a record that they read has changed.
 */
export class EntityStore<Id extends number | string, Entity extends object> {
  private readonly entities = observable.map<Id, Entity>([], { deep: false });
  /** The logical time at which `patch` last changed a field, by id and field name. */
  private readonly patchedAt = new Map<string, number>();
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

  /**
   * Stops listening to the mutation queue. Call this if the store belongs
   * to a page; a session-scoped store ends together with the queue.
   */
  end(): void {
    for (const dispose of this.disposers) dispose();
  }

  get(id: Id): Entity | undefined {
    return this.entities.get(id);
  }

  /**
   * Merges a response into the record. `requestedAt` is the logical time at which the request was sent. With
   * `FROM_CACHE`, the response only fills missing fields.
   */
  merge(id: Id, reply: Partial<Entity>, requestedAt = nextTimestamp()): void {
    const current = this.get(id);
    const latest = this.withUserChanges(id, reply, requestedAt);
    for (const field of Object.keys(latest)) {
      const patchedAt = this.patchedAt.get(`${id} ${field}`) ?? 0;
      if (patchedAt > requestedAt) delete latest[field as keyof Entity];
    }
    this.put(id, requestedAt === FROM_CACHE ? { ...latest, ...current } : { ...current, ...latest });
  }

  /** Applies a change by this user or another one. Responses to earlier requests can't undo the change. */
  patch(id: Id, changes: Partial<Entity>): void {
    const time = nextTimestamp();
    for (const field of Object.keys(changes)) this.patchedAt.set(`${id} ${field}`, time);
    this.put(id, { ...this.get(id), ...changes });
  }

  /** Returns the response with the changes that the user has made since the request was sent. */
  private withUserChanges(id: Id, reply: Partial<Entity>, requestedAt: number): Partial<Entity> {
    const latest = { ...reply };
    for (const [name, update] of this.optimisticUpdates) {
      const subject = id as Subject<MutationName>;
      const userValue = this.mutationQueue.userValue(name, subject, { since: requestedAt });
      if (userValue === undefined) continue;
      Object.assign(latest, update(userValue, { ...this.get(id), ...latest } as Entity));
    }
    return latest;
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
