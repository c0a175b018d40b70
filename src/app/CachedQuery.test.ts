import { Code, ConnectError } from '@connectrpc/connect';
import { expect, it } from 'vitest';
import { System } from '@/api/client/system';
import { System as SystemService } from '@/api/schema/gen/system/v1/system_pb';
import { startTestApp } from '@/test/startTestApp';
import { CachedQuery } from './CachedQuery';

it('CachedQuery shows the cached reply until the server answers, and keeps it if the request fails', async () => {
  let serverReply: { name: string } | undefined;
  const getCooperationData = () => {
    if (!serverReply) throw new ConnectError('', Code.Unavailable);
    return serverReply;
  };
  await startTestApp({
    replies: { biz_partner: { name: 'cached' } },
    backEnd: (router) => void router.service(SystemService, { getCooperationData }),
  });
  const query = new CachedQuery(System.getCooperationData);
  await query.open();
  expect(query).toMatchObject({ reply: { name: 'cached' }, hasFailed: true });

  serverReply = { name: 'new' };
  await query.open();
  expect(query).toMatchObject({ reply: { name: 'new' }, hasFailed: false });

  serverReply = undefined;
  await query.load();
  expect(query).toMatchObject({ reply: { name: 'new' }, hasFailed: true });
});
