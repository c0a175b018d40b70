import { request } from '../http';

const ANSWER_MS = 10_000;

/** Asks the other side of a stand-in for what the real SDK's company would answer. */
export async function askStandIn<Answer>(sdk: string, question: Record<string, string>): Promise<Answer> {
  const response = await request(`https://sdk.quon.test/${sdk}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(question),
    signal: AbortSignal.timeout(ANSWER_MS),
  });
  if (!response.ok) throw new Error(`The ${sdk} stand-in answers ${response.status}`);
  return response.json();
}

/**
 * What this phone lacks, to see how the app copes: opened at http://localhost:8080/?without=wechat,qq it has
 * neither app, and without "sim" the carrier can't tell its number.
 */
export function isMissing(part: 'wechat' | 'qq' | 'sim'): boolean {
  return new URLSearchParams(location.search).get('without')?.split(',').includes(part) ?? false;
}

/** SDKs answer whenever they like, to whoever listens then. */
export class Answers<Answer> {
  private readonly listeners = new Set<(answer: Answer) => void>();

  /** Returns the way to stop listening. */
  listen(listener: (answer: Answer) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  tell(answer: Answer): void {
    for (const listener of this.listeners) listener(answer);
  }
}
