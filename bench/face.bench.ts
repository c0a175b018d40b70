/*
 * Runs the face check with a filmed face in place of a camera, and measures how steadily frames
 * reach the worker and how long the main thread is blocked. A recorder is installed before the app
 * loads and collects its numbers in `window.recorded`. Once the camera view has settled, the
 * numbers are reset, so those read at the final dialog cover the check itself and not the start of
 * the app.
 */
import { demoAccounts } from '../backend/seed/demoAccounts';
import { filmFace } from '../journeys/faces/filmFace';
import { login } from '../journeys/support/signIn';
import type { Measurement } from '../scripts/bench';
import { startTestServers } from '../scripts/testServers';
import { letPageSettle } from './cpu';
import { median } from './median';
import { openApp, openPhone } from './openApp';

const account = demoAccounts[0]!;

export const name = 'The face check, from its countdown to its result';

export async function measure(): Promise<Measurement[]> {
  const servers = await startTestServers();
  const { userId } = await login(servers.gateway, account);
  // Rejects the account's last face check, because users can only repeat rejected checks.
  await servers.control('review', { kind: 'face', id: userId, approved: false });
  const cameraVideo = await filmFace('bench', { nod: 15 });
  const page = await openPhone({ cameraVideo, permissions: ['camera'] });
  // Must come before the app opens, so that the worker's method is already replaced when the app
  // sends its first frame. Playwright passes the function to the page as source text, so it can't
  // use variables of this module.
  await page.addInitScript(recordWork);
  await openApp(servers, page, account);
  await page.getByTestId('main').waitFor();
  await page.evaluate(() => {
    location.hash = '/me_verify_face';
  });
  await page.getByTestId('verify_face').getByRole('button', { name: '认证失败，请重试' }).click();
  await page.getByRole('button', { name: '点击开启权限' }).click();
  await page.getByTestId('camera_verify').waitFor();
  await letPageSettle(page, 1000);
  // Fills the existing object with new arrays. The recorder holds on to that object, so replacing
  // `window.recorded` itself would leave it writing to the old one.
  await page.evaluate(() => Object.assign(window.recorded, { frameTimes: [], tasks: [0] }));
  await page.getByTestId('confirm_dialog').waitFor();
  const { frameTimes, tasks } = await page.evaluate(() => window.recorded);
  // Turns times into gaps: frames at 100, 166 and 234 ms give 66 and 68. The limit of 1000 / 15 is
  // about 67 ms, or 15 frames per second.
  const intervals = frameTimes.slice(1).map((time, index) => time - frameTimes[index]!);
  return [
    {
      what: 'time between two analysed camera frames',
      value: median(intervals),
      unit: 'ms',
      limit: 1000 / 15,
    },
    { what: 'longest task on the main thread', value: Math.max(...tasks), unit: 'ms', limit: 50 },
  ];
}

declare global {
  interface Window {
    recorded: { frameTimes: number[]; tasks: number[] };
  }
}

/**
 * Runs in the page. Records when camera frames are sent to the
 * worker, and how long tasks block the main thread.
 */
function recordWork(): void {
  // The 0 gives `Math.max` a value if no long task occurs. With an empty list it would return
  // -Infinity.
  const recorded = { frameTimes: [] as number[], tasks: [0] };
  window.recorded = recorded;
  const send = Worker.prototype.postMessage;
  Worker.prototype.postMessage = function (this: Worker, ...message: unknown[]) {
    // Other messages to workers are passed on without being counted.
    if (message[0] instanceof VideoFrame) recorded.frameTimes.push(performance.now());
    return send.apply(this, message as Parameters<typeof send>);
  };
  // Browsers report a task as long from 50 ms, so shorter ones never show up here and the result
  // stays 0.
  new PerformanceObserver((list) => {
    recorded.tasks.push(...list.getEntries().map(({ duration }) => duration));
  }).observe({ type: 'longtask' });
}
