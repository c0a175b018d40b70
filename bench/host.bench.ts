/*
 * Compares the same kind of API call made in two ways: by a page in the browser, through the host,
 * and by a Node client that talks to the gateway directly. The calls alternate, so that other load
 * on the machine affects both. The difference between the two medians is what the host adds.
 */
import { createClient } from '@connectrpc/connect';
import { createGrpcTransport } from '@connectrpc/connect-node';
import { Login } from '@/api/schema/gen/user/v1/user_pb';
import { openBrowser } from '../journeys/support/browser';
import type { Measurement } from '../scripts/bench';
import { startTestServers } from '../scripts/testServers';
import { median } from './median';
import { servePage } from './pages/servePage';

const WARM_UP = 50;
const CALLS = 500;

export const name = 'An API call from a page through the host, compared with a direct call from Node';

export async function measure(): Promise<Measurement[]> {
  const servers = await startTestServers();
  const address = await servePage('call.html', { QUON_GATEWAY: new URL(servers.gateway).host });
  const page = await (await openBrowser()).newPage();
  await page.goto(address);
  // The page defines `timeCall` in its own script, which may not have run yet when the page has
  // opened.
  await page.waitForFunction(() => 'timeCall' in window);
  const client = createClient(Login, createGrpcTransport({ baseUrl: servers.gateway }));

  const throughHost: number[] = [];
  const direct: number[] = [];
  for (let call = 0; call < WARM_UP + CALLS; call++) {
    // The page returns the duration itself, so the time that `evaluate` takes isn't added.
    throughHost.push(await page.evaluate(() => window.timeCall()));
    const start = performance.now();
    await client.getPublicKey({});
    direct.push(performance.now() - start);
  }
  // Drops the first 50 of the 550 times, when connections and compiled code are still new.
  const [hostMs, directMs] = [throughHost, direct].map((times) => median(times.slice(WARM_UP))) as [
    number,
    number,
  ];
  return [
    { what: 'through the host, median', value: hostMs, unit: 'ms' },
    { what: 'directly, median', value: directMs, unit: 'ms' },
    { what: 'added by the host', value: hostMs - directMs, unit: 'ms', limit: 2 },
  ];
}
