import { ConnectError } from '@connectrpc/connect';
import type { Services } from '../services';
import type { SubmissionKind } from './SubmissionKind';

/** After an interrupted connection, the second attempt often succeeds. */
const MAX_ATTEMPTS = 2;

interface SendOptions<Input> {
  input: Input;
  /** Unix time in milliseconds. */
  firstSentAt: number;
  /** Whether an earlier call has sent the input and may have succeeded. */
  wasSentBefore: boolean;
  signal: AbortSignal;
}

/**
 * Sends something that must arrive only once. If no answer comes, checks whether the item exists before it
 * sends the input again. Resolves to the new or existing item, or to undefined if the server refuses. Throws
 * a `ConnectError` if no answer comes to the second attempt either.
 */
export async function sendOnce<Input, Result>(
  kind: SubmissionKind<Input, Result>,
  services: Services,
  { input, firstSentAt, wasSentBefore, signal }: SendOptions<Input>,
): Promise<Result | undefined> {
  const findExisting = async () => {
    signal.throwIfAborted();
    const existing = await kind.findExisting(services, input, firstSentAt);
    // Another user may have logged in since.
    signal.throwIfAborted();
    return existing;
  };
  signal.throwIfAborted();
  let existing = wasSentBefore ? await findExisting() : undefined;
  for (let attempt = 1; existing === undefined; attempt++) {
    try {
      return await kind.send(services, input);
    } catch (error) {
      if (!(error instanceof ConnectError)) throw error;
      existing = await findExisting();
      if (existing === undefined && attempt === MAX_ATTEMPTS) throw error;
    }
  }
  return existing;
}
