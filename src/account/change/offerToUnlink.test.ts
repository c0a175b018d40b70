import { expect, it, vi } from 'vitest';
import { ConnectChannel, UserConnect } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { startTestAccount } from '../testAccount';
import { offerToUnlink } from './offerToUnlink';

it.each([
  ['shows no dialog if no account is linked', {}, undefined, []],
  ['keeps the linked accounts if the user declines', { bindWechat: true }, false, []],
  [
    'unlinks all linked accounts if the user agrees',
    { bindWechat: true, bindQq: true, bindApple: true },
    true,
    [ConnectChannel.WECHAT, ConnectChannel.QQ, ConnectChannel.APPLE],
  ],
])('offerToUnlink %s', async (_, links, answer, unlinked) => {
  const unbind = vi.fn((_request: { channel: ConnectChannel }) => ({}));
  const { services } = await startTestAccount({
    preferences: { token: 'token-9' },
    replies: { profile: { userId: 9, imUid: 'quon-9' } },
    otherServices: (router) => router.service(UserConnect, { getConnectInfo: () => links, unbind }),
  });
  const offer = offerToUnlink(services);
  if (answer !== undefined) {
    await expect.poll(() => navigator.top?.kind).toBe('dialog');
    navigator.close(navigator.top, answer);
  }
  await offer;
  expect(unbind.mock.calls.map(([{ channel }]) => channel)).toEqual(unlinked);
});
