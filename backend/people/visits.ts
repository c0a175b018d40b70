import { randomUUID } from 'node:crypto';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { isSettingOn } from '../accounts/switches';
import type { Sparkle } from '../payments/sparkles';
import { webAddress } from '../settings';
import type { Collection, Index } from '../storage/store';
import type { WithMessenger } from '../stores';
import { hasEnded } from './personCard';

export interface Visit {
  visitor: number;
  host: number;
  at: number;
  unread: boolean;
  /** Seen at one of the host's paid pins instead of the host's own place. */
  byPin: boolean;
  /** The visitor was incognito: the name under which the visit shows. It is the visit's own and tells nothing of him. */
  alias?: string;
  /** The host's Sparkles during which the visitor had come before. */
  sparkles?: number[];
}

/** The face of an incognito visitor, for which the app draws its neutral one. Clients tell such visits apart by it. */
export const facelessAddress = (alias: string) => `${webAddress.approved}/${alias}/avatar.jpg`;

/**
 * Who looked at whose homepage. Each visitor counts once, with the last visit; and once more incognito, or his name would
 * leave the list as the nameless one appears.
 */
export class Visits {
  private readonly visits: Collection<Visit>;
  private readonly byHost: Index<Visit>;

  constructor(private readonly backend: WithMessenger) {
    this.visits = backend.store.collection('visits');
    this.byHost = this.visits.indexBy((visit) => visit.host);
  }

  /**
   * Notes a visit, unless somebody looks at their own page, or one has blocked the other. The host counts what he is
   * told: of a guest whom he hasn't seen in his list yet he hears once.
   */
  record(visitor: number, host: number, byPin = false): void {
    const { users, relations, messenger } = this.backend;
    if (visitor === host || relations.eitherBlocks(visitor, host)) return;
    const isNew = this.add(visitor, host, this.backend.now(), byPin);
    if (isNew && users.get(host)?.settings.pushVisit) messenger.command(host, CmdType.NewVisitor);
  }

  /** Whether the host has seen all earlier ones of this visitor. */
  add(visitor: number, host: number, at: number, byPin = false): boolean {
    const isIncognito = isSettingOn(this.backend, this.backend.users.get(visitor)!, 'StealthMode');
    const visit = { visitor, host, at, byPin, unread: true, ...(isIncognito && { alias: randomUUID() }) };
    const before = this.visits.get(keyOf(visit));
    this.visits.put(keyOf(visit), { ...visit, sparkles: before && this.sparklesOf(before) });
    return !before?.unread;
  }

  /** Who came during a Sparkle, whether or not he has come again since. */
  during(sparkle: Sparkle): Visit[] {
    return this.of(sparkle.userId).filter((visit) => this.sparklesOf(visit).includes(sparkle.id));
  }

  /**
   * Newest first, but for people who have left or are blocked. Who came incognito stays: his host would find him out by
   * blocking one after the other.
   */
  of(host: number): Visit[] {
    const { users, relations } = this.backend;
    const isShown = ({ visitor, alias }: Visit) =>
      alias || (!hasEnded(users.get(visitor)!) && !relations.eitherBlocks(host, visitor));
    return this.byHost
      .of(host)
      .filter(isShown)
      .sort((a, b) => b.at - a.at);
  }

  markRead(visits: Visit[]): void {
    for (const visit of visits) if (visit.unread) this.visits.patch(keyOf(visit), { unread: false });
  }

  private sparklesOf({ host, at, sparkles = [] }: Visit): number[] {
    const id = this.backend.sparkles.runningOf(host, at)?.id;
    return id === undefined || sparkles.includes(id) ? sparkles : [...sparkles, id];
  }
}

const keyOf = ({ visitor, host, alias }: Visit) => `${visitor}>${host}${alias ? ' incognito' : ''}`;
