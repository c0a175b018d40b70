import { Code, ConnectError } from '@connectrpc/connect';
import { expect, it } from 'vitest';
import { System } from '@/api/client/system';
import { System as SystemService } from '@/api/schema/gen/system/v1/system_pb';
import { startTestApp } from '@/start/startTestApp';
import { CachedQuery } from './CachedQuery';

it('shows the cached reply until the server answers, and keeps the last reply if a request fails', async () => {
  let name: string | undefined;
  const getCooperationData = () => {
    if (!name) throw new ConnectError('', Code.Unavailable);
    return { name };
  };
  await startTestApp({
    replies: { biz_partner: { name: 'cached' } },
    backEnd: (router) => void router.service(SystemService, { getCooperationData }),
  });
  const partner = new CachedQuery(System.getCooperationData);
  await partner.open();
  expect([partner.reply?.name, partner.hasFailed]).toEqual(['cached', true]);
  name = 'new';
  await partner.open();
  expect([partner.reply?.name, partner.hasFailed]).toEqual(['new', false]);
  name = undefined;
  await partner.load();
  expect([partner.reply?.name, partner.hasFailed]).toEqual(['new', true]);
});
