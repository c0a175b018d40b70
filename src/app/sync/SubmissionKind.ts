import type { Services } from '../services';

/** How to submit something that must arrive exactly once, such as a post, a comment or a new place. */
export interface SubmissionKind<Input = unknown, Result = unknown> {
  /**
   * Stored on phones, as is `Input`, so that a later run of the app can complete the submission. Their format can't
   * change.
   */
  readonly name: string;
  /**
   * Resolves with undefined if the server refuses, after the user was told why. Rejects with a ConnectError if no
   * answer arrives.
   */
  send(services: Services, input: Input): Promise<Result | undefined>;
  /**
   * Resolves with what an earlier attempt has created since that time. Rejects with a ConnectError if that can't be
   * found out.
   */
  findExisting(services: Services, input: Input, since: number): Promise<Result | undefined>;
  /** The server has created the item. Lists can show it, and the phone doesn't need its own copy any more. */
  onSuccess?(services: Services, input: Input, result: Result): unknown;
  /** The server has refused the input or hasn't answered. Puts the input back into its form. */
  rollback?(services: Services, input: Input): unknown;
  /**
   * Tells the user that no answer came. They have usually left the form by now, so the message should name what
   * wasn't sent. Without this callback, the user sees the general error message.
   */
  onUnconfirmed?(services: Services, input: Input): unknown;
  /**
   * The item exists although the user was told that it may have failed. They may have changed or deleted the restored
   * input since.
   */
  onFoundLater?(services: Services, input: Input, result: Result): unknown;
  /**
   * The item was never created, and won't be sent automatically any more. The user probably believes that it exists.
   */
  onAbandoned?(services: Services, input: Input): unknown;
}
