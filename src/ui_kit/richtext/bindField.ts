import { autorun, reaction } from 'mobx';
import { readSelection, select } from './fieldSelection';
import { isUpToDate, readText, renderText } from './fieldText';
import { highlightTokens } from './highlightTokens';
import type { RichInputState } from './RichInputState';

/** Keeps an editable element and its `RichInputState` in sync, in both directions. Returns a disposer. */
export function bindField(field: HTMLElement, input: RichInputState): () => void {
  const binding = new FieldBinding(field, input);
  return () => binding.dispose();
}

class FieldBinding {
  private readonly listeners = new AbortController();
  private readonly disposers: (() => void)[];

  constructor(
    private readonly field: HTMLElement,
    private readonly input: RichInputState,
  ) {
    const stopRendering = autorun(() => this.render());
    // These listeners must exist before the field gets the focus, because one of them restores the caret.
    this.listenToSelection();
    this.listenToTyping();
    this.listenToUndoKeys();
    this.listenToClipboard();
    const applyFocus = (isFocused: boolean) => this.applyFocus(isFocused);
    const stopFocusing = reaction(() => input.isFocused, applyFocus, { fireImmediately: true });
    this.disposers = [stopRendering, stopFocusing];
  }

  dispose(): void {
    for (const dispose of this.disposers) dispose();
    this.listeners.abort();
    highlightTokens(this.field, []);
    this.input.endComposing();
    // A focused input would open the keyboard when the page is shown again.
    this.input.blur();
  }

  /** Changes the element only if it differs from the state, because the browser itself inserts typed text. */
  private render(): void {
    const { field } = this;
    const { text, tokens, start, end, isComposing } = this.input;
    const isCurrent = isComposing ? readText(field) === text : isUpToDate(field, text, tokens);
    if (!isCurrent) renderText(field, text, tokens);
    // The browser doesn't scroll far enough to show the whole last line, so scroll to the bottom if the caret
    // is at the end.
    if (end === text.length) field.scrollTop = Number.MAX_SAFE_INTEGER;
    highlightTokens(field, tokens);
    // Setting the selection would also focus the field.
    if (isComposing || !this.hasFocus) return;
    const current = readSelection(field);
    if (current?.start !== start || current.end !== end) select(field, start, end);
  }

  private get hasFocus(): boolean {
    return document.activeElement === this.field;
  }

  private applyFocus(isFocused: boolean): void {
    if (isFocused === this.hasFocus) return;
    if (!isFocused) {
      this.field.blur();
      return;
    }
    this.field.focus({ preventScroll: true });
    if (this.hasFocus) return;
    // Try again in the next frame. Right after a sheet has closed, the page below it is still inert.
    requestAnimationFrame(() => {
      if (this.input.isFocused) this.field.focus({ preventScroll: true });
    });
  }

  private listenToSelection(): void {
    const { field, input } = this;
    document.addEventListener('selectionchange', this.syncSelection, { signal: this.listeners.signal });
    this.on('click', this.syncSelection);
    this.on('focus', () => {
      // Restore the caret. If the user has tapped the field, the browser then moves the caret to the tapped
      // position.
      select(field, input.start, input.end);
      input.focus();
    });
    this.on('blur', () => input.blur());
  }

  /** `selectionchange` fires late, so listeners that need the current selection call this first. */
  private readonly syncSelection = () => {
    const { field, input } = this;
    if (input.isComposing || !this.hasFocus) return;
    const selection = readSelection(field);
    if (selection) input.select(selection.start, selection.end);
    // Restore the selection. Quick taps on an empty field can move the selection outside the field, and typed
    // text would be lost.
    else select(field, input.start, input.end);
  };

  private listenToTyping(): void {
    const { field, input } = this;
    const caret = () => readSelection(field)?.end ?? input.text.length;
    this.on('input', () => input.applyInput(readText(field), caret()));
    this.on('compositionstart', () => input.startComposing());
    this.on('compositionend', () => input.endComposing(readText(field), caret()));
    this.on('beforeinput', (event) => {
      // Some keyboards paste from their own clipboard as "insertText". Treat text with a line break as
      // pasted, because typed text never contains one.
      const isPaste = event.inputType === 'insertText' && event.data?.includes('\n');
      const edit = customEdits[isPaste ? 'insertFromPaste' : event.inputType];
      if (!edit) return;
      event.preventDefault();
      // End the composition first, because rendering the edit ends it without a `compositionend` event.
      input.endComposing();
      this.syncSelection();
      edit(input, event);
    });
  }

  private listenToUndoKeys(): void {
    this.on('keydown', (event) => {
      const isShortcut = (event.ctrlKey || event.metaKey) && !event.isComposing;
      if (!isShortcut) return;
      const key = event.key.toLowerCase();
      if (key !== 'z' && key !== 'y') return;
      event.preventDefault();
      if (key === 'z' && !event.shiftKey) this.input.undo();
      else this.input.redo();
    });
  }

  private listenToClipboard(): void {
    const copySelection = (event: ClipboardEvent) => {
      event.preventDefault();
      this.syncSelection();
      const { selectedText } = this.input;
      if (selectedText !== '') event.clipboardData?.setData('text/plain', selectedText);
    };
    this.on('copy', copySelection);
    this.on('cut', (event) => {
      copySelection(event);
      if (this.input.selectedText !== '') this.input.insert('');
    });
  }

  private on<Name extends keyof HTMLElementEventMap>(
    name: Name,
    listener: (event: HTMLElementEventMap[Name]) => void,
  ): void {
    this.field.addEventListener(name, listener, { signal: this.listeners.signal });
  }
}

/**
 * Replaces some of the browser's own edits, by `inputType`. The browser's undo doesn't work with mentions,
 * topics and stickers, and its line breaks and pastes can insert HTML elements.
 */
const customEdits: Record<string, (input: RichInputState, event: InputEvent) => void> = {
  historyUndo: (input) => input.undo(),
  historyRedo: (input) => input.redo(),
  insertLineBreak: (input) => input.insert('\n'),
  insertParagraph: (input) => input.insert('\n'),
  insertFromPaste: (input, event) => {
    const text = event.dataTransfer?.getData('text/plain') ?? event.data ?? '';
    // A pasted picture has no text. Ignore it, so that the selected text isn't deleted.
    if (text !== '') input.insert(text.replaceAll('\r\n', '\n'));
  },
};
