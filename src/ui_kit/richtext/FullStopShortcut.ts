import type { Change, Snapshot } from './editText';

const STARTS_WITH_PUNCTUATION = /^\p{P}/u;

/** Two changes within this time come from one key press: no user types that fast. */
const ONE_KEY_PRESS_MS = 80;

/**
 * Recognizes when a keyboard turns two spaces into a full stop. It does so in two steps: it deletes the first
 * space, and then inserts ". ".
 */
export class FullStopShortcut {
  /** Set if the latest change may have been the first step. */
  private spaceDeletion?: { result: Snapshot; time: number };

  /**
   * Call this for each change by the keyboard. If the change is the second step, returns the result of the
   * first one.
   */
  onChange(textBefore: string, change: Change, result: Snapshot): Snapshot | undefined {
    const { spaceDeletion } = this;
    const time = performance.now();
    const deletesSpace = change.insert === '' && textBefore.slice(change.from, change.to) === ' ';
    this.spaceDeletion = deletesSpace ? { result, time } : undefined;
    const insertsPunctuation = change.from === change.to && STARTS_WITH_PUNCTUATION.test(change.insert);
    const isSameKeyPress = spaceDeletion !== undefined && time - spaceDeletion.time < ONE_KEY_PRESS_MS;
    return insertsPunctuation && isSameKeyPress ? spaceDeletion.result : undefined;
  }
}
