/*
 * Checks the update dialog with faked answers to the version check. Each test installs its fake
 * before it consents to the terms, so that the check gets the faked answer, and then tries to get
 * rid of the dialog.
 */
import { expect, it } from 'vitest';
import { System } from '@/api/schema/gen/system/v1/system_pb';
import zh from '@/app/texts/zh.json';
import { expectVisible } from './support/expectVisible';
import { newPhone } from './support/phone';
import { fakeRpcResponse } from './support/rpc';

const { checkAppVersion } = System.method;

it('an optional update isn’t offered again once the user has declined it', async () => {
  const { page, restart, screenshot } = await newPhone();
  const versionChecks = await fakeRpcResponse(page, checkAppVersion, {
    isOutdated: true,
    latest: { version: '9.1.0', changelog: '地图更流畅', url: 'market:' },
  });
  await page.getByText(zh.agreeAndContinue).click();
  const dialog = page.getByTestId('update_dialog');
  await expectVisible(dialog.getByText('地图更流畅'));
  await screenshot('update');
  await dialog.getByText(zh.updateNow).click();
  await page.getByText(zh.downloadPageFailed).waitFor();
  await dialog.getByText(zh.updateNotNow).click();
  await dialog.waitFor({ state: 'detached' });

  await restart();
  // Each of the two starts makes one check. Without this wait, a dialog that just hasn't appeared
  // yet would look like one that the app holds back.
  await expect.poll(() => versionChecks.count, { timeout: 10_000 }).toBe(2);
  await page.getByRole('checkbox').click();
  expect(await dialog.count()).toBe(0);
});

it('the dialog for a required update can’t be closed', async () => {
  const { page } = await newPhone();
  await fakeRpcResponse(page, checkAppVersion, { isForce: true, latest: { version: '9.2.0' } });
  await page.getByText(zh.agreeAndContinue).click();
  const dialog = page.getByTestId('update_dialog');
  await dialog.getByText(zh.bugsFixed).waitFor();
  await page.evaluate(() => history.back());
  await page.mouse.click(180, 30);
  await expectVisible(dialog.getByText(zh.updateNow));
  // The only button is the one that updates, so the dialog offers no way to decline.
  expect(await dialog.getByRole('button').count()).toBe(1);
});
