import { randomUUID } from 'node:crypto';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { isSettingOn } from '../accounts/switches';
import type { Sparkle } from '../payments/sparkles';
import { webOrigins } from '../settings';
import type { Collection, Index } from '../storage/store';
import type { WithMessenger } from '../stores';
import { isDeleted } from './userStatus';

export interface Visit {
  visitor: number;
  host: number;
  at: number;
  unread: boolean;
  /** The visitor opened the profile from one of its owner's pins (extra positions on the map). */
  byPin: boolean;
  /** A random string that identifies an incognito visit without revealing the visitor. */
  alias?: string;
  /**
   * The ids of the Sparkles that were running during the visitor's earlier visits. With a Sparkle, the
   * profile's owner pays to be shown to more people.
   */
  sparkles?: number[];
}

/** The avatar URL of an incognito visit. No such picture exists: the app identifies the visit by the URL. */
export const incognitoAvatarUrl = (alias: string) => `${webOrigins.approved}/${alias}/avatar.jpg`;

/**
 * Stores each visitor's latest visit to a profile. An incognito visit doesn't replace an earlier normal
 * visit. Otherwise, the profile's owner would see a name disappear, and know who the incognito visitor is.
 */
export class Visits {
  private readonly visits: Collection<Visit>;
  private readonly byHost: Index<Visit>;

  constructor(private readonly backend: WithMessenger) {
    this.visits = backend.store.collection('visits');
    this.byHost = this.visits.indexBy((visit) => visit.host);
  }

  /**
   * Records a visit to another user's profile, unless one of the users blocks the other. Each visitor causes
   * only one notification until the profile's owner opens the list of visitors.
   */
  record(visitor: number, host: number, byPin = false): void {
    const { users, relations, messenger } = this.backend;
    if (visitor === host || relations.eitherBlocks(visitor, host)) return;
    const isNews = this.add(visitor, host, this.backend.now(), byPin);
    if (isNews && users.get(host)?.settings.pushVisit) messenger.command(host, CmdType.NewVisitor);
  }

  /**
   * Stores a visit, which replaces the visitor's previous one but keeps its list of Sparkles (paid boosts).
   * Returns false if the profile's owner hasn't seen the previous visit yet.
   */
  add(visitor: number, host: number, at: number, byPin = false): boolean {
    const isIncognito = isSettingOn(this.backend, this.backend.users.getExisting(visitor), 'StealthMode');
    const visit = { visitor, host, at, byPin, unread: true, ...(isIncognito && { alias: randomUUID() }) };
    const before = this.visits.get(keyOf(visit));
    this.visits.put(keyOf(visit), { ...visit, sparkles: before && this.sparklesOf(before) });
    return !before?.unread;
  }

  /**
   * Returns the visits of everybody who visited the profile during a Sparkle (a paid boost), even if they
   * have visited it again since.
   */
  during(sparkle: Sparkle): Visit[] {
    return this.of(sparkle.userId).filter((visit) => this.sparklesOf(visit).includes(sparkle.id));
  }

  /**
   * The visits to a user's profile, newest first, without those of deleted or blocked users. Incognito visits
   * always stay. Otherwise, the profile's owner could identify the visitor by blocking users one by one.
   */
  of(host: number): Visit[] {
    const { users, relations } = this.backend;
    const isShown = ({ visitor, alias }: Visit) =>
      alias || (!isDeleted(users.getExisting(visitor)) && !relations.eitherBlocks(host, visitor));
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
