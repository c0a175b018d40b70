import { request } from '../http';

const REPLY_TIMEOUT_MS = 10_000;

/** Sends a request to the simulated back end, which also simulates the servers of the SDKs. */
export async function callSimulatedServer<Reply>(sdk: string, body: Record<string, string>): Promise<Reply> {
  const response = await request(`https://sdk.quon.test/${sdk}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(body),
    signal: AbortSignal.timeout(REPLY_TIMEOUT_MS),
  });
  if (!response.ok) throw new Error(`The simulated server of the SDK "${sdk}" returned ${response.status}`);
  return response.json();
}

/**
 * Whether to simulate a phone without WeChat, QQ or a SIM card. The option `without` in the app's URL lists
 * what is missing, for example http://localhost:8080/?without=wechat,sim.
 */
export function isSimulatedMissing(part: 'wechat' | 'qq' | 'sim'): boolean {
  return new URLSearchParams(location.search).get('without')?.split(',').includes(part) ?? false;
}
