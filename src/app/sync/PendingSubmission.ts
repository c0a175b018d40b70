/** A submission that the server hasn't confirmed yet. */
export interface PendingSubmission {
  readonly name: string;
  readonly input: unknown;
  /** Unix time in milliseconds. */
  readonly firstSentAt: number;
  /**
   * Whether the user was told that the submission failed. The input is back in the form, and the app doesn't
   * send it again automatically.
   */
  readonly needsManualRetry?: true;
}

/** The stored form of a pending submission. The property names are stored on phones and can't change. */
export interface StoredSubmission {
  readonly name: string;
  readonly what: unknown;
  readonly since: number;
  readonly isLeft?: true;
}

export const restoreSubmission = ({ name, what, since, isLeft }: StoredSubmission): PendingSubmission => ({
  name,
  input: what,
  firstSentAt: since,
  needsManualRetry: isLeft,
});

export const storeSubmission = ({
  name,
  input,
  firstSentAt,
  needsManualRetry,
}: PendingSubmission): StoredSubmission => ({
  name,
  what: input,
  since: firstSentAt,
  isLeft: needsManualRetry,
});
