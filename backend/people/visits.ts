import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { isOn } from '../accounts/switches';
import type { Collection, Group } from '../storage/store';
import type { WithMessenger } from '../stores';

export interface Visit {
  visitor: number;
  host: number;
  at: number;
  unread: boolean;
  /** Seen at one of the host's paid pins instead of the host's own place. */
  byPin: boolean;
  /** The visitor was incognito, which takes a membership. */
  hidden: boolean;
}

/** Who looked at whose homepage. Each visitor counts once, with the last visit. */
export class Visits {
  private readonly visits: Collection<Visit>;
  private readonly byHost: Group<Visit>;

  constructor(private readonly backend: WithMessenger) {
    this.visits = backend.store.collection('visits');
    this.byHost = this.visits.groupBy((visit) => visit.host);
  }

  /** Notes a visit and tells the host, unless somebody looks at their own page. */
  record(visitor: number, host: number, byPin = false): void {
    if (visitor === host) return;
    this.add(visitor, host, this.backend.now(), byPin);
    const { users, relations, messenger } = this.backend;
    const isShown = !relations.eitherBlocks(visitor, host);
    if (isShown && users.get(host)?.settings.pushVisit) messenger.command(host, CmdType.NewVisitor);
  }

  add(visitor: number, host: number, at: number, byPin = false): void {
    const hidden = isOn(this.backend, this.backend.users.get(visitor)!, 'StealthMode');
    this.visits.put(keyOf({ visitor, host }), { visitor, host, at, byPin, hidden, unread: true });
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
