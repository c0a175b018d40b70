import { Code, ConnectError } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { User as ImUser } from '@/api/schema/gen/im/v1/im_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import type { ImClient } from '@/im/client/ImClient';
import { startTestApp } from '@/start/testApp';
import { ImLogin } from './ImLogin';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('goes on asking who the user is until the server tells, however often it fails', async () => {
  let failures = 3;
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    backEnd(router) {
      router.service(User, {
        getProfile() {
          if (failures-- > 0) throw new ConnectError('Not now', Code.Internal);
          return { userId: 7, imUid: 'quon-7' };
        },
      });
      router.service(ImUser, { getConnInfoNew: () => ({ tcpAddr: 'im.quon:7', token: 'im-7' }) });
    },
  });
  const connect = vi.fn();
  const client = { options: {}, connection: { isSessionReady: () => false, connect } };
  const login = new ImLogin(services, client as unknown as ImClient, {
    openStore: async () => true,
    onFailed() {},
  });
  expect(await login.run()).toBe(false);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(connect).toHaveBeenCalledTimes(1);
});
