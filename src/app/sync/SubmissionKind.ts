import type { Services } from '../services';

/**
 * How to submit something that must arrive exactly once, such as a post, a comment or a new place.
 *
 * `Submissions` calls `send`, and once more if no answer arrives. Before it sends an input again, it calls
 * `findExisting`, because an earlier attempt may have succeeded. The optional callbacks follow when the outcome
 * is known:
 *
 * - The server has created the item: `onSuccess`.
 * - The server has refused the input: `rollback`.
 * - No answer has arrived: `rollback`, then `onUnanswered`. If the item turns out to exist after all:
 *   `onFoundLater`, then `onSuccess`.
 * - The app gives up on a submission from an earlier session: `rollback`, then `onAbandoned`.
 */
export interface SubmissionKind<Input = unknown, Result = unknown> {
  /** Identifies the kind. The name and the input are stored on phones, so their format can't change. */
  readonly name: string;
  /**
   * Sends the input. Resolves with the created item. If the server refuses, tells the user why and resolves
   * with undefined. Rejects with a ConnectError if no answer arrives.
   */
  send(services: Services, input: Input): Promise<Result | undefined>;
  /**
   * Searches for an item that an earlier attempt has created after the time `since`. Resolves with undefined
   * if there is none. Rejects with a ConnectError if no answer arrives.
   */
  findExisting(services: Services, input: Input, since: number): Promise<Result | undefined>;
  /** For example, adds the item to lists or removes the draft. */
  onSuccess?(services: Services, input: Input, result: Result): unknown;
  /** Puts the user's input back into the form. */
  rollback?(services: Services, input: Input): unknown;
  /**
   * Tells the user that no answer came. They have usually left the form by now, so the message should name
   * what wasn't sent. Without this callback, the user sees the general error message.
   */
  onUnanswered?(services: Services, input: Input): unknown;
  /**
   * Tells the user that the item exists, although an earlier message said that sending it may have failed. By
   * then, the user may have changed or deleted the restored input.
   */
  onFoundLater?(services: Services, input: Input, result: Result): unknown;
  /**
   * Tells the user that the item was never created, and that the app won't send it automatically. The user
   * probably believes that the item exists.
   */
  onAbandoned?(services: Services, input: Input): unknown;
}

/**
 * Calls `onSuccess`, and reports its errors instead of throwing them. Otherwise, the user would think that the
 * submission has failed, and submit it again.
 */
export async function reportSuccess<Input, Result>(
  kind: SubmissionKind<Input, Result>,
  services: Services,
  input: Input,
  result: Result,
): Promise<void> {
  try {
    await kind.onSuccess?.(services, input, result);
  } catch (error) {
    services.reportError(error);
  }
}
