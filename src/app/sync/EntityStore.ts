import { compareStructural, observable, runInAction } from 'mobx';
import { KEPT, nextTimestamp } from './logicalClock';
import type { MutationQueue } from './MutationQueue';
import type { MutationName, Subject, Value } from './mutations';

/** What each choice changes about the record that it is about: `{ visible: (visible) => ({ visible }) }`. */
export type Effects<Facts> = {
  readonly [Name in MutationName]?: (value: Value<Name>, known: Facts) => Partial<Facts>;
};

type Effect<Facts> = (value: unknown, known: Facts) => Partial<Facts>;

/**
 * Things of one kind, each once, as they are known last. An answer undoes nothing that the user has chosen, or that has
 * changed otherwise, since it was asked for. A view that reads a record is drawn anew when that changes, and only then.
 */
export class Records<Id extends number | string, Facts extends object> {
  private readonly records = observable.map<Id, Facts>([], { deep: false });
  /** When a field last changed for certain. */
  private readonly changes = new Map<string, number>();
  private readonly effects: [MutationName, Effect<Facts>][];
  private readonly endings: (() => void)[];

  constructor(
    private readonly mutationQueue: MutationQueue,
    effects: Effects<Facts> = {},
    private readonly onChange: (id: Id, now: Facts, before: Facts | undefined) => void = () => {},
  ) {
    this.effects = Object.entries(effects) as [MutationName, Effect<Facts>][];
    this.endings = this.effects.map(([name, effect]) =>
      mutationQueue.subscribe(name, (subject, value) => {
        const known = this.get(subject as Id);
        if (known && value !== undefined) this.note(subject as Id, effect(value, known));
      }),
    );
  }

  /** For what a page holds; the session's own end with its choices. */
  end(): void {
    for (const end of this.endings) end();
  }

  get(id: Id): Facts | undefined {
    return this.records.get(id);
  }

  /** Takes in what an answer tells, with the timestamp of its question. What was only `KEPT` on the phone fills gaps. */
  learn(id: Id, told: Partial<Facts>, asked = nextTimestamp()): void {
    const known = this.get(id);
    const facts = { ...told };
    for (const [name, effect] of this.effects) {
      const chosen = this.mutationQueue.reconcile(name, id as Subject<MutationName>, undefined, asked);
      if (chosen !== undefined) Object.assign(facts, effect(chosen, { ...known, ...facts } as Facts));
    }
    for (const field of Object.keys(facts)) {
      if ((this.changes.get(`${id} ${field}`) ?? 0) > asked) delete facts[field as keyof Facts];
    }
    this.put(id, asked === KEPT ? { ...facts, ...known } : { ...known, ...facts });
  }

  /** For what has just happened, whoever did it. */
  note(id: Id, changes: Partial<Facts>): void {
    const time = nextTimestamp();
    for (const field of Object.keys(changes)) this.changes.set(`${id} ${field}`, time);
    this.put(id, { ...this.get(id), ...changes });
  }

  private put(id: Id, facts: Partial<Facts>): void {
    const before = this.get(id);
    if (compareStructural(before, facts)) return;
    runInAction(() => {
      this.records.set(id, facts as Facts);
      this.onChange(id, facts as Facts, before);
    });
  }
}
