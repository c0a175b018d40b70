/*
 * Checks which WeChat responses VendorAccounts passes on to its handlers. Before each test, a test
 * login supplies the app and its SDK, a page opens the controller, and a WeChat authorization is
 * started, so a test only has to emit a response. Ending the page and opening a new one gives a
 * controller that has requested nothing.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openController } from '@/app/navigation/testPage';
import { startTestLogin } from '@/test/testAccount';
import { VendorAccounts } from './VendorAccounts';

let app: Awaited<ReturnType<typeof startTestLogin>>;
let page: ReturnType<typeof openPage>;
const handlers = { onWeChatAuthorized: vi.fn(async () => {}), onQqAuthorized: vi.fn(async () => {}) };

const openPage = () => openController(() => new VendorAccounts(app.services, handlers));

beforeEach(async () => {
  app = await startTestLogin();
  page = openPage();
  // The installed apps are looked up asynchronously after the page opens. Without this wait,
  // `authorizeWeChat` could return before it sets `awaitedApp`, and each response would be ignored
  // for the wrong reason.
  await vi.waitFor(() => expect(page.controller.weChatInstalled).toBe(true));
  await page.controller.authorizeWeChat();
});
afterEach(() => {
  page.end();
  // The tests share these handlers, so calls recorded in one test would otherwise count in the
  // next.
  vi.clearAllMocks();
});

/**
 * A timer callback runs after the pending promise callbacks, so the first delivery is fully
 * handled before the second arrives. Otherwise, an action that is still running could hide a
 * duplicate.
 */
const handlingFinished = () => new Promise((resolve) => setTimeout(resolve));

it('a WeChat login code is used only once, even if WeChat delivers the code twice', async () => {
  for (let delivery = 0; delivery < 2; delivery++) {
    app.sdk.weChat.emit({ errCode: 0, code: 'c' });
    await handlingFinished();
  }
  expect(handlers.onWeChatAuthorized.mock.calls).toEqual([['c']]);
});

it('a toast appears when the user declines the login in WeChat', () => {
  app.sdk.weChat.emit({ errCode: -4 });
  expect(app.toast).toBe('已取消');
});

it('WeChat’s error code 500 isn’t mistaken for a login code', () => {
  app.sdk.weChat.emit({ errCode: 0, code: '500' });
  expect(handlers.onWeChatAuthorized).not.toHaveBeenCalled();
});

it('a WeChat login that finishes after the login page was closed is ignored', () => {
  page.end();
  app.sdk.weChat.emit({ errCode: 0, code: 'c' });
  expect(handlers.onWeChatAuthorized).not.toHaveBeenCalled();
});

it('a WeChat login that was started on another page is ignored', () => {
  page.end();
  page = openPage();
  app.sdk.weChat.emit({ errCode: 0, code: 'c' });
  expect(handlers.onWeChatAuthorized).not.toHaveBeenCalled();
});
