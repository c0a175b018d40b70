import { demoAccounts } from '../backend/seed/demoAccounts';
import { filmFace } from '../journeys/faces/film';
import { openBrowser } from '../journeys/support/browser';
import { login, signInAt } from '../journeys/support/signIn';
import type { Measurement } from '../scripts/bench';
import { startTestServers } from '../scripts/testServers';
import { median } from './median';

const account = demoAccounts[0]!;

export const name = 'The face check, from its countdown to its result';

export async function measure(): Promise<Measurement[]> {
  const servers = await startTestServers();
  const { userId } = await login(servers.gateway, account);
  // Who failed once may try again.
  await fetch(`${servers.store}/control/review`, {
    method: 'POST',
    body: JSON.stringify({ kind: 'face', id: userId, approved: false }),
  });
  const context = await (await openBrowser(await filmFace('bench', { nod: 15 }))).newContext({
    viewport: { width: 375, height: 812 },
    hasTouch: true,
    locale: 'zh-CN',
    permissions: ['camera'],
  });
  const page = await context.newPage();
  await page.addInitScript('globalThis.__name = (named) => named');
  await page.addInitScript(watch);
  await page.goto(servers.app);
  await signInAt(page, servers.gateway, account);
  await page.reload();
  await page.getByTestId('main').waitFor();
  await page.evaluate(() => {
    location.hash = '/me_verify_face';
  });
  await page.getByTestId('verify_face').getByRole('button', { name: '认证失败，请重试' }).click();
  await page.getByRole('button', { name: '点击开启权限' }).click();
  await page.getByTestId('camera_verify').waitFor();
  await page.waitForTimeout(1000);
  await page.evaluate(() => Object.assign(window.watched, { pictures: [], tasks: [0] }));
  await page.getByTestId('confirm_dialog').waitFor();
  const { pictures, tasks } = await page.evaluate(() => window.watched);
  const pauses = pictures.slice(1).map((time, index) => time - pictures[index]!);
  await context.close();
  servers.stop();
  return [
    { what: 'from one look at the face to the next', value: median(pauses), unit: 'ms', limit: 1000 / 15 },
    { what: 'longest task on the page', value: Math.max(...tasks), unit: 'ms', limit: 50 },
  ];
}

declare global {
  interface Window {
    watched: { pictures: number[]; tasks: number[] };
  }
}

/** Runs in the page: notes when the camera's pictures go to the worker, and how long the page was busy. */
function watch(): void {
  const watched = { pictures: [] as number[], tasks: [0] };
  window.watched = watched;
  const send = Worker.prototype.postMessage;
  Worker.prototype.postMessage = function (this: Worker, ...message: unknown[]) {
    if (message[0] instanceof VideoFrame) watched.pictures.push(performance.now());
    return send.apply(this, message as Parameters<typeof send>);
  };
  new PerformanceObserver((list) => {
    watched.tasks.push(...list.getEntries().map(({ duration }) => duration));
  }).observe({ type: 'longtask' });
}
