import { type Mutation, type MutationName, mutations } from './mutations';

/** A mutation that the server hasn't confirmed yet. */
export interface PendingMutation extends Mutation {
  /** Unix time in milliseconds. */
  readonly createdAt: number;
  /** The server's last known value, which is shown again if the server refuses the change. */
  confirmedValue: unknown;
  /** All values that the phone has sent without getting an answer. The server may have received them. */
  unconfirmedValues?: readonly unknown[];
  /** Set while the change is debounced. */
  timer?: ReturnType<typeof setTimeout>;
}

export type StoredMutation = [
  name: MutationName,
  subject: unknown,
  value: unknown,
  confirmedValue: unknown,
  createdAt?: number,
  unconfirmedValues?: readonly unknown[],
];

export const storePendingMutation = (mutation: PendingMutation): StoredMutation => {
  const { name, subject, value, confirmedValue, createdAt, unconfirmedValues } = mutation;
  return [name, subject, value, confirmedValue, createdAt, unconfirmedValues];
};

/** Ignores unknown mutations, which a newer version of the app may have stored. */
export const restorePendingMutations = (stored: readonly StoredMutation[]): PendingMutation[] =>
  stored.filter(([name]) => Object.hasOwn(mutations, name)).map(restoreMutation);

function restoreMutation(stored: StoredMutation): PendingMutation {
  const [name, subject, value, confirmedValue, createdAt = Date.now(), unconfirmedValues] = stored;
  return {
    name,
    subject,
    value,
    // JSON stores undefined as null.
    confirmedValue: confirmedValue ?? undefined,
    createdAt,
    unconfirmedValues: unconfirmedValues ?? [value],
  };
}
