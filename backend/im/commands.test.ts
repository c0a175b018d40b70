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

describe('the server’s commands that a device missed while it was offline', () => {
  const { SyncFollow, SyncUnFollow, NewUser, NewVisitor } = CmdType;
  const sendToAnna = (...commands: CmdType[]) => {
    for (const command of commands)
      server.backend.messenger.command(anna.id, command, command === NewVisitor ? {} : { imUid: ben.uid });
  };
  const fetchMissed = async (version = 0) => (await anna.message.syncCmd({ version, limit: 500 })).list;

  test('arrive in order and without duplicates', async () => {
    sendToAnna(SyncFollow, SyncUnFollow, SyncFollow);
    expect((await fetchMissed()).map(({ cmd }) => cmd)).toEqual([SyncUnFollow, SyncFollow]);
  });

  test('contain a separate one for each new profile visitor, because the app counts them', async () => {
    sendToAnna(NewVisitor, NewVisitor);
    expect((await fetchMissed()).map(({ cmd }) => cmd)).toEqual([NewVisitor, NewVisitor]);
  });

  test('don’t contain outdated ones or those for other users', async () => {
    sendToAnna(NewUser);
    server.backend.messenger.command(ben.id, CmdType.Avatar);
    expect(await fetchMissed()).toEqual([]);
  });

  test('don’t contain any that the device already has', async () => {
    sendToAnna(SyncFollow, SyncUnFollow);
    const [first, second] = await fetchMissed();
    expect(await fetchMissed(first!.version)).toEqual([second]);
  });
});
