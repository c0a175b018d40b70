import type { Page } from 'playwright-core';
import { startHost } from '../../host/hostForTests';
import { buildTestPage } from '../support/buildTestPage';
import { newPhone, type PhoneOptions } from '../support/phone';

type Servers = Parameters<typeof startHost>[0];

/**
 * Provides a page that exposes the device layer as `window.device`. Call this outside of tests, because
 * the page is built before the first test of the file. `openDevice` opens the page on a new phone.
 */
export function buildDevicePage() {
  const files = buildTestPage(import.meta.dirname, 'device.html');
  async function openDevice(servers: Servers = {}, options: PhoneOptions = {}) {
    const phone = await newPhone({
      ...options,
      address: `http://${await startHost(servers, files)}/device.html`,
    });
    await waitForDevice(phone.page);
    return {
      ...phone,
      async restart() {
        await phone.restart();
        await waitForDevice(phone.page);
      },
    };
  }
  return { files, openDevice };
}

export const waitForDevice = (page: Page) => page.waitForFunction(() => 'device' in window);
