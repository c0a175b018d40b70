import { ImServer } from './im/server';
import { Notices } from './notices';
import { Orders } from './orders';
import { Reviews } from './reviews';
import { Support } from './support';
import { Visits } from './visits';
import { type Connected, World } from './world';

/** Everything that the services share. */
export class Backend extends World implements Connected {
  /** Chats and commands. They are kept whether or not the server listens to clients. */
  readonly messenger = new ImServer(this);
  readonly visits = new Visits(this);
  readonly orders = new Orders(this);
  readonly notices = new Notices(this);
  readonly reviews = new Reviews(this);
  readonly support = new Support(this);
}
