import { createClient } from '@connectrpc/connect';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { gateway, newUser } from './backEnd';

/** Creates another user, who views profiles through the API. */
export async function newVisitor(nickname: string) {
  const { userId, token } = await newUser({ nickname });
  const headers = { Authorization: `Bearer ${token}` };
  const user = createClient(User, gateway());
  return { userId, viewProfile: (sourceId: number) => user.getHomepage({ sourceId }, { headers }) };
}
