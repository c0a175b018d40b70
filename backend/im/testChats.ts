import { imUidOf, type User } from '../accounts/users';
import { TestBackend } from '../testBackend';
import { type Login, TestClient } from './testClient';

/** A user with a token for the IM server and a session for the gateway. */
export interface ChatUser extends Login {
  id: number;
  session: string;
}

/** A back end whose test users can chat. */
export class TestChats extends TestBackend {
  override createUser(known: Partial<User> = {}): ChatUser {
    const { id, token: session } = super.createUser(known);
    return { id, session, uid: imUidOf(id), token: this.backend.messenger.tokens.start(id) };
  }

  createGroup(id: string, members: { uid: string }[]): void {
    const uids = members.map(({ uid }) => uid);
    this.backend.messenger.chats.groups.put({ id, name: 'Hikers', logo: '', members: uids });
  }

  join(login: Login): Promise<TestClient> {
    return TestClient.join(this.address, login);
  }

  get address(): string {
    return this.backend.messenger.address;
  }
}
