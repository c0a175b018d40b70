/*
 * Creates one store for a data folder and hands it to the services that keep their data there, so
 * that they work on the same data. The constructor's order matters: the store comes first, and the
 * media come before the clubs, which receive them. One clock function goes to each service that
 * takes a clock, so a caller that passes its own sets the time for these together.
 */
import { Bans } from './bans';
import type { Clock } from './clock';
import { Clubs } from './clubs';
import { Faults } from './faults';
import { Media } from './media';
import { Memberships } from './memberships';
import type { Messenger } from './messenger';
import { Passwords } from './passwords';
import { Pins } from './pins';
import { Posts } from './posts';
import { Purses } from './purses';
import { Relations } from './relations';
import { Releases } from './releases';
import { Reports } from './reports';
import { Sessions } from './sessions';
import { SmsCodes } from './smsCodes';
import { Sparkles } from './sparkles';
import { Store } from './store';
import { Users } from './users';
import { Vendors } from './vendors';

/** All that the back end keeps: people, posts, places, money. It tells nobody of a change. */
export class World {
  readonly store: Store;
  readonly users: Users;
  readonly sessions: Sessions;
  readonly passwords: Passwords;
  readonly relations: Relations;
  readonly bans: Bans;
  readonly media: Media;
  readonly memberships: Memberships;
  readonly posts: Posts;
  readonly clubs: Clubs;
  readonly pins: Pins;
  readonly purses: Purses;
  readonly sparkles: Sparkles;
  readonly reports: Reports;
  readonly releases: Releases;
  readonly smsCodes: SmsCodes;
  readonly vendors: Vendors;
  readonly faults = new Faults();

  /**
   * The clock is passed on as a function, not as a time, so a service can ask for the current time
   * whenever it needs it.
   */
  constructor(
    readonly dataFolder: string,
    readonly now: Clock = Date.now,
  ) {
    this.store = new Store(dataFolder);
    this.users = new Users(this.store);
    this.sessions = new Sessions(this.store, now);
    this.passwords = new Passwords(this.store);
    this.relations = new Relations(this.store, now);
    this.bans = new Bans(this.store, now);
    this.media = new Media(this.store, now);
    this.memberships = new Memberships(this.store, now);
    this.posts = new Posts(this.store, now);
    // The clubs receive the media service itself. If this line moved above the creation of the
    // media, it would pass on undefined.
    this.clubs = new Clubs(this.store, this.media, now);
    this.pins = new Pins(this.store, now);
    this.purses = new Purses(this.store, now);
    this.sparkles = new Sparkles(this.store, now);
    this.reports = new Reports(this.store, now);
    this.releases = new Releases(this.store);
    // These codes and the vendors below get just the clock, with no access to the store.
    this.smsCodes = new SmsCodes(now);
    this.vendors = new Vendors(now);
  }
}

/** For whatever also tells people of it. */
export interface Connected extends World {
  readonly messenger: Messenger;
}
