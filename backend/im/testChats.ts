import { imUidOf, type User } from '../accounts/users';
import { TestBackend } from '../testBackend';
import { type Login, TestClient } from './testClient';

/** A back end whose test users can chat. */
export class TestChats extends TestBackend {
  /** Creates a user with a token for the IM server and a session for the gateway. */
  override createUser(known: Partial<User> = {}): Login & { id: number; session: string } {
    const { id, token: session } = super.createUser(known);
    return { id, session, uid: imUidOf(id), token: this.backend.messenger.tokens.start(id) };
  }

  join(login: Login): Promise<TestClient> {
    return TestClient.join(this.address, login);
  }

  get address(): string {
    return this.backend.messenger.address;
  }
}
