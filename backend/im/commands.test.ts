/*
 * Checks which commands the backend keeps for a device that was away. The tests issue commands
 * directly on the backend's messenger, then read them back through Anna's `syncCmd` request. Each
 * test starts its own server, so stored commands don't carry over.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { type PhoneUser, TestPhones } from './testPhones';

let server: TestPhones;
let anna: PhoneUser;
let ben: PhoneUser;

beforeEach(async () => {
  server = await TestPhones.start();
  anna = await server.connectUser();
  ben = await server.connectUser();
});
afterEach(() => server.end());

describe('a device that comes back online', () => {
  const { SyncFollow, SyncUnFollow, NewUser, NewVisitor } = CmdType;
  const sendToAnna = (...commands: CmdType[]) => {
    for (const command of commands)
      server.backend.messenger.command(anna.id, command, command === NewVisitor ? {} : { imUid: ben.uid });
  };
  const fetchMissed = async (version = 0) => (await anna.message.syncCmd({ version, limit: 500 })).list;

  test('receives missed server commands in order and without duplicates', async () => {
    sendToAnna(SyncFollow, SyncUnFollow, SyncFollow);
    // The two `SyncFollow` commands have equal parameters and therefore the same key. The later
    // one replaces the earlier one and ends up behind `SyncUnFollow`.
    expect((await fetchMissed()).map(({ cmd }) => cmd)).toEqual([SyncUnFollow, SyncFollow]);
  });

  test('receives a separate command for each new profile visitor, so that the app can count them', async () => {
    sendToAnna(NewVisitor, NewVisitor);
    expect((await fetchMissed()).map(({ cmd }) => cmd)).toEqual([NewVisitor, NewVisitor]);
  });

  test('doesn’t receive outdated commands or commands for other users', async () => {
    // `NewUser` is a live-only command, so it is never stored.
    sendToAnna(NewUser);
    server.backend.messenger.command(ben.id, CmdType.Avatar);
    expect(await fetchMissed()).toEqual([]);
  });

  test('doesn’t receive commands that it already has', async () => {
    sendToAnna(SyncFollow, SyncUnFollow);
    // The default version 0 returns everything. Passing the first command's version excludes that
    // command itself.
    const [first, second] = await fetchMissed();
    expect(await fetchMissed(first!.version)).toEqual([second]);
  });
});
