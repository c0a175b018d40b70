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
 * Simulates a phone without certain apps or a SIM card, by an option in the app's address, such as
 * http://localhost:8080/?without=wechat,qq,sim. Without "sim", the carrier can't confirm the phone number.
 */
export function isMissing(part: 'wechat' | 'qq' | 'sim'): boolean {
  return new URLSearchParams(location.search).get('without')?.split(',').includes(part) ?? false;
}
