import { NewKeys } from './accounts/newKeys';
import { ImServer } from './im/server';
import { Reviews } from './moderation/reviews';
import { Notices } from './notices/notices';
import { Orders } from './payments/orders';
import { Visits } from './people/visits';
import { Stores, type WithMessenger } from './stores';
import { Support } from './system/support';

/** Everything that the services share. */
export class Backend extends Stores implements WithMessenger {
  /** Chats and commands. They are kept whether or not the server listens to clients. */
  readonly messenger = new ImServer(this);
  readonly newKeys = new NewKeys(this);
  readonly visits = new Visits(this);
  readonly orders = new Orders(this);
  readonly notices = new Notices(this);
  readonly reviews = new Reviews(this);
  readonly support = new Support(this);
}
