/*
 * Creates a user for each row of people.tsv, and then two service accounts. Rows and known
 * accounts are matched by position alone, so reordering the rows gives the known passwords to
 * other people.
 */
import { randomBytes } from 'node:crypto';
import { hashPassword } from '../accounts/passwords';
import { SERVICE_USER_ID, SYSTEM_USER_ID, type User } from '../accounts/users';
import type { Backend } from '../backend';
import { DAY } from '../clock';
import { createPerson, randomPositionIn } from './createPerson';
import { demoAccounts, testAccounts } from './demoAccounts';
import { people } from './people';
import type { Random } from './random';

/** Creates all people. The demo accounts and the test accounts come first, and have known passwords. */
export async function seedPeople(backend: Backend, random: Random): Promise<User[]> {
  const { users, now } = backend;
  // The random text is not kept, so nobody knows this password. One hash serves all remaining
  // users.
  const unknownPassword = await hashPassword(randomBytes(16).toString('hex'));
  const accounts = await Promise.all(
    [...demoAccounts, ...testAccounts].map(async ({ phone, password }) => ({
      phone,
      password: await hashPassword(password),
    })),
  );
  // All hashes are ready by now, so this loop runs without waiting and draws from `random` in row
  // order.
  const seeded = people.map((person, n) => {
    // Row 100 gets 139 followed by 10791900.
    const { phone, password } = accounts[n] ?? {
      phone: `139${10_000_000 + n * 7919}`,
      password: unknownPassword,
    };
    return createPerson(backend, person, { phone, password }, randomPositionIn(person.city, random), random);
  });
  for (const [id, nickname] of [
    [SERVICE_USER_ID, '服务消息'],
    [SYSTEM_USER_ID, '审核通知'],
  ] as const) {
    const service = users.create(now() - 1000 * DAY, {
      id,
      profileComplete: true,
      password: unknownPassword,
    });
    const hidden = { hiddenMap: true, hiddenNearby: true, hiddenIncity: true };
    users.patch(id, { settings: { ...service.settings, ...hidden } });
    users.patchProfile(id, { nickname });
  }
  // Leaves out the service accounts, so callers don't treat them as members.
  return seeded;
}
