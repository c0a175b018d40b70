import { request } from '../http';

const REPLY_TIMEOUT_MS = 10_000;

/** Requests what the servers of the real SDK would reply. The back end stands in for them. */
export async function askStandIn<Answer>(sdk: string, question: Record<string, string>): Promise<Answer> {
  const response = await request(`https://sdk.quon.test/${sdk}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(question),
    signal: AbortSignal.timeout(REPLY_TIMEOUT_MS),
  });
  if (!response.ok) throw new Error(`The ${sdk} stand-in answers ${response.status}`);
  return response.json();
}

/**
 * Simulates a phone without certain apps or a SIM card, by an option in the app's address, such as
 * http://localhost:8080/?without=wechat,qq,sim. Without "sim", the carrier can't confirm the phone number.
 */
export function isMissing(part: 'wechat' | 'qq' | 'sim'): boolean {
  return new URLSearchParams(location.search).get('without')?.split(',').includes(part) ?? false;
}
