import type { Change, Snapshot } from './editText';

/** The earlier states of a text field. Characters typed in a row are undone together. */
export class UndoHistory {
  private readonly undoStack: Snapshot[] = [];
  private redoStack: Snapshot[] = [];
  /** The end of the last typed character, as an offset in the text. */
  private typingEnd?: number;

  record({ from, to, insert }: Change, before: Snapshot, after: Snapshot): void {
    const isTypedCharacter = from === to && /^\S$/u.test(insert);
    const continuesTyping = isTypedCharacter && from === this.typingEnd;
    if (!continuesTyping) this.undoStack.push(before);
    this.redoStack = [];
    this.typingEnd = insert === '' ? undefined : after.end;
  }

  /** Returns the state to restore, or undefined if there is none. */
  undo(current: Snapshot): Snapshot | undefined {
    return this.step(current, this.undoStack, this.redoStack);
  }

  redo(current: Snapshot): Snapshot | undefined {
    return this.step(current, this.redoStack, this.undoStack);
  }

  private step(current: Snapshot, source: Snapshot[], target: Snapshot[]): Snapshot | undefined {
    const snapshot = source.pop();
    if (!snapshot) return undefined;
    target.push(current);
    this.typingEnd = undefined;
    return snapshot;
  }
}
