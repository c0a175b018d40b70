import type { Clock } from './clock';
import type { Collection, Group, Store } from './store';

export interface Visit {
  visitor: number;
  host: number;
  at: number;
  unread: boolean;
  /** Seen at one of the host's paid pins instead of the host's own place. */
  byPin: boolean;
  /** The visitor was incognito. */
  hidden: boolean;
}

/** Who looked at whose homepage. Each visitor counts once, with the last visit. */
export class Visits {
  private readonly visits: Collection<Visit>;
  private readonly byHost: Group<Visit>;

  constructor(
    store: Store,
    private readonly now: Clock,
  ) {
    this.visits = store.collection('visits');
    this.byHost = this.visits.groupBy((visit) => visit.host);
  }

  record(visit: Pick<Visit, 'visitor' | 'host' | 'byPin' | 'hidden'>, at = this.now()): void {
    this.visits.put(keyOf(visit), { ...visit, at, unread: true });
  }

  /** Newest first. */
  of(host: number): Visit[] {
    return this.byHost.of(host).sort((a, b) => b.at - a.at);
  }

  markRead(visits: Visit[]): void {
    for (const visit of visits) if (visit.unread) this.visits.patch(keyOf(visit), { unread: false });
  }
}

const keyOf = ({ visitor, host }: Pick<Visit, 'visitor' | 'host'>) => `${visitor}>${host}`;
