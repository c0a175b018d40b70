import type { PersistedValue } from '../stores/PersistedValue';

/** A submission that the server hasn't confirmed yet. */
export interface PendingSubmission {
  readonly name: string;
  readonly input: unknown;
  /** Unix time in milliseconds. */
  readonly firstSentAt: number;
  /**
   * Whether the user was told that the submission has failed, because no answer came. The input is then back
   * in the form, and only the user can send it again.
   */
  readonly isReportedAsFailed?: true;
}

/** The stored form of a pending submission. The property names are stored on phones and can't change. */
export interface StoredSubmission {
  readonly name: string;
  readonly what: unknown;
  readonly since: number;
  readonly isLeft?: true;
}

/** Identifies a submission by its kind and its input. */
export const keyOf = ({ name, input }: Pick<PendingSubmission, 'name' | 'input'>) =>
  `${name} ${JSON.stringify(input)}`;

/** The pending submissions in the order in which they were sent. They are stored on the phone. */
export class PendingSubmissions {
  private readonly submissions = new Map<string, PendingSubmission>();

  constructor(private readonly storage: PersistedValue<StoredSubmission[]>) {
    for (const submission of storage.initialValue.map(restoreSubmission))
      this.submissions.set(keyOf(submission), submission);
  }

  get all(): readonly PendingSubmission[] {
    return [...this.submissions.values()];
  }

  get(key: string): PendingSubmission | undefined {
    return this.submissions.get(key);
  }

  /**
   * Returns false if the submission was completed, sent again or withdrawn since the caller got this object.
   */
  has(submission: PendingSubmission): boolean {
    return this.get(keyOf(submission)) === submission;
  }

  put(submission: PendingSubmission): void {
    this.submissions.set(keyOf(submission), submission);
    this.save();
  }

  remove(key: string): void {
    this.submissions.delete(key);
    this.save();
  }

  private save(): void {
    this.storage.save(this.all.map(toStored));
  }
}

const restoreSubmission = ({ name, what, since, isLeft }: StoredSubmission): PendingSubmission => ({
  name,
  input: what,
  firstSentAt: since,
  isReportedAsFailed: isLeft,
});

const toStored = ({ name, input, firstSentAt, isReportedAsFailed }: PendingSubmission): StoredSubmission => ({
  name,
  what: input,
  since: firstSentAt,
  isLeft: isReportedAsFailed,
});
