import { create, type MessageInitShape, toBinary } from '@bufbuild/protobuf';
import { encodeEnvelope } from '@connectrpc/connect/protocol';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { CheckAppVersionReplySchema } from '@/api/schema/gen/system/v1/system_pb';
import { phone } from './support/phone';
import { expectSeen } from './support/seen';

const TRAILER = 0b10000000;

/** Lets the back end answer so on this phone; on all others the app is up to date. */
async function release(page: Page, reply: MessageInitShape<typeof CheckAppVersionReplySchema>) {
  const message = toBinary(CheckAppVersionReplySchema, create(CheckAppVersionReplySchema, reply));
  const status = new TextEncoder().encode('grpc-status: 0\r\n');
  const body = Buffer.concat([encodeEnvelope(0, message), encodeEnvelope(TRAILER, status)]);
  await page.route('**/CheckAppVersion', (route) =>
    route.fulfill({ contentType: 'application/grpc-web+proto', body }),
  );
}

it('offers a new version until it is declined', async () => {
  const { page, restart, screenshot } = await phone();
  await release(page, {
    isOutdated: true,
    latest: { version: '9.1.0', changelog: '地图更流畅', url: 'market:' },
  });
  await page.getByText('同意并继续').click();
  const dialog = page.getByTestId('update_dialog');
  await expectSeen(dialog.getByText('地图更流畅'));
  await screenshot('update');
  await dialog.getByText('立即更新').click();
  await page.getByText('无法打开下载页面').waitFor();
  await dialog.getByText('暂不更新').click();
  await dialog.waitFor({ state: 'detached' });

  const asked = page.waitForResponse('**/CheckAppVersion');
  await restart();
  await asked;
  await page.getByRole('checkbox').click();
  expect(await dialog.count()).toBe(0);
});

it('lets nobody past a version that is needed', async () => {
  const { page } = await phone();
  await release(page, { isForce: true, latest: { version: '9.2.0' } });
  await page.getByText('同意并继续').click();
  const dialog = page.getByTestId('update_dialog');
  await dialog.getByText('修复已知问题').waitFor();
  await page.evaluate(() => history.back());
  await page.mouse.click(180, 30);
  await expectSeen(dialog.getByText('立即更新'));
  expect(await dialog.getByRole('button').count()).toBe(1);
});
