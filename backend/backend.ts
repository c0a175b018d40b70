import { Bans } from './bans';
import type { Clock } from './clock';
import { Clubs } from './clubs';
import { Faults } from './faults';
import { ImServer } from './im/server';
import { Media } from './media';
import { Memberships } from './memberships';
import { Notices } from './notices';
import { Orders } from './orders';
import { Passwords } from './passwords';
import { Pins } from './pins';
import { Posts } from './posts';
import { Purses } from './purses';
import { Relations } from './relations';
import { Releases } from './releases';
import { Reports } from './reports';
import { Reviews } from './reviews';
import { Sessions } from './sessions';
import { SmsCodes } from './smsCodes';
import { Sparkles } from './sparkles';
import { Store } from './store';
import { Support } from './support';
import { Users } from './users';
import { Vendors } from './vendors';
import { Visits } from './visits';

/** Everything that the services share. */
export class Backend {
  readonly store: Store;
  readonly users: Users;
  readonly sessions: Sessions;
  readonly passwords: Passwords;
  readonly relations: Relations;
  readonly bans: Bans;
  readonly media: Media;
  readonly memberships: Memberships;
  readonly visits: Visits;
  readonly posts: Posts;
  readonly clubs: Clubs;
  readonly pins: Pins;
  readonly purses: Purses;
  readonly sparkles: Sparkles;
  readonly orders: Orders;
  readonly notices: Notices;
  readonly reports: Reports;
  readonly reviews: Reviews;
  readonly releases: Releases;
  readonly support: Support;
  readonly smsCodes: SmsCodes;
  readonly vendors: Vendors;
  readonly faults = new Faults();
  /** Chats and commands. They are kept whether or not the server listens to clients. */
  readonly messenger: ImServer;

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
    this.visits = new Visits(this);
    this.posts = new Posts(this.store, now);
    this.clubs = new Clubs(this.store, this.media, now);
    this.pins = new Pins(this.store, now);
    this.purses = new Purses(this.store, now);
    this.sparkles = new Sparkles(this.store, now);
    this.orders = new Orders(this);
    this.notices = new Notices(this);
    this.reports = new Reports(this.store, now);
    this.reviews = new Reviews(this);
    this.releases = new Releases(this.store);
    this.support = new Support(this);
    this.smsCodes = new SmsCodes(now);
    this.vendors = new Vendors(now);
    this.messenger = new ImServer(this);
  }
}
