/*
 * Adds the services to the stores and passes each one the back end itself, so that they can reach
 * each other. Fields are initialized from top to bottom after the constructor of `Stores`, so a
 * service's constructor can't use services declared below it.
 */
import { NewLoginMethods } from './accounts/newLoginMethods';
import { ImServer } from './im/server';
import { Reviews } from './moderation/reviews';
import { Notices } from './notices/notices';
import { Orders } from './payments/orders';
import { Visits } from './people/visits';
import { Stores, type WithMessenger } from './stores';
import { Support } from './system/support';

export class Backend extends Stores implements WithMessenger {
  /** Stores messages and commands even if its TCP server isn't running. */
  readonly messenger = new ImServer(this);
  readonly newLoginMethods = new NewLoginMethods(this);
  readonly visits = new Visits(this);
  readonly orders = new Orders(this);
  readonly notices = new Notices(this);
  readonly reviews = new Reviews(this);
  readonly support = new Support(this);
}
