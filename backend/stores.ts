import { Passwords } from './accounts/passwords';
import { Sessions } from './accounts/sessions';
import { Users } from './accounts/users';
import type { Clock } from './clock';
import { Faults } from './control/faults';
import type { Messenger } from './im/messenger';
import { Media } from './media/media';
import { Bans } from './moderation/bans';
import { Reports } from './moderation/reports';
import { Balances } from './payments/balances';
import { Memberships } from './payments/memberships';
import { Pins } from './payments/pins';
import { Sparkles } from './payments/sparkles';
import { Relations } from './people/relations';
import { Places } from './places/places';
import { Posts } from './posts/posts';
import { Store } from './storage/store';
import { Releases } from './system/releases';
import { IdentityProviders } from './vendors/identityProviders';
import { SmsCodes } from './vendors/smsCodes';

/**
 * All data of the back end. The classes here only store data, whereas `Backend` also notifies users of
 * changes.
 */
export class Stores {
  readonly store: Store;
  readonly users: Users;
  readonly sessions: Sessions;
  readonly passwords: Passwords;
  readonly relations: Relations;
  readonly bans: Bans;
  readonly media: Media;
  readonly memberships: Memberships;
  readonly posts: Posts;
  readonly places: Places;
  readonly pins: Pins;
  readonly balances: Balances;
  readonly sparkles: Sparkles;
  readonly reports: Reports;
  readonly releases: Releases;
  readonly smsCodes: SmsCodes;
  readonly identityProviders: IdentityProviders;
  readonly faults = new Faults();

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
    this.places = new Places(this.store, this.media, now);
    this.pins = new Pins(this.store, now);
    this.balances = new Balances(this.store, now);
    this.sparkles = new Sparkles(this.store, now);
    this.reports = new Reports(this.store, now);
    this.releases = new Releases(this.store);
    this.smsCodes = new SmsCodes(now);
    this.identityProviders = new IdentityProviders(now);
  }
}

/** The parameter type of functions that send messages or commands to users. */
export interface WithMessenger extends Stores {
  readonly messenger: Messenger;
}
