import { autorun, reaction } from 'mobx';
import { readSelection, select } from './fieldSelection';
import { isUpToDate, readText, renderText } from './fieldText';
import { highlightTokens } from './highlightTokens';
import type { RichInputState } from './RichInputState';

/** Keeps an editable element and its `RichInputState` in sync, in both directions. Returns a disposer. */
export function bindField(field: HTMLElement, input: RichInputState): () => void {
  const disposers = [
    autorun(() => render(field, input)),
    // The listeners must exist before the reaction focuses the field, because one of them restores the caret.
    addListeners(field, input),
    reaction(
      () => input.isFocused,
      (shouldFocus) => {
        if (shouldFocus === hasFocus(field)) return;
        if (shouldFocus) focus(field);
        else field.blur();
      },
      { fireImmediately: true },
    ),
  ];
  return () => {
    for (const dispose of disposers) dispose();
    highlightTokens(field, []);
    input.finishComposing();
    // A focused input would open the keyboard when the page is shown again.
    input.blur();
  };
}

function focus(field: HTMLElement): void {
  field.focus({ preventScroll: true });
  // Right after a sheet has closed, the page below it is still inert until the next frame.
  if (!hasFocus(field)) requestAnimationFrame(() => field.focus({ preventScroll: true }));
}

const hasFocus = (field: HTMLElement) => document.activeElement === field;

/** Changes the element only if it differs from the state, because the browser itself inserts typed text. */
function render(field: HTMLElement, input: RichInputState): void {
  const { text, tokens, start, end, isComposing } = input;
  const isCurrent = isComposing ? readText(field) === text : isUpToDate(field, text, tokens);
  if (!isCurrent) renderText(field, text, tokens);
  // The browser scrolls only to the bottom of the letters, which cuts off the rest of the last line.
  if (end === text.length) field.scrollTop = Number.MAX_SAFE_INTEGER;
  highlightTokens(field, tokens);
  // Setting the selection would also focus the field.
  if (isComposing || !hasFocus(field)) return;
  const current = readSelection(field);
  if (current?.start !== start || current.end !== end) select(field, start, end);
}

function addListeners(field: HTMLElement, input: RichInputState): () => void {
  const controller = new AbortController();
  const on = <Name extends keyof HTMLElementEventMap>(
    name: Name,
    listener: (event: HTMLElementEventMap[Name]) => void,
  ) => field.addEventListener(name, listener, controller);

  const caret = () => readSelection(field)?.end ?? input.text.length;
  /** `selectionchange` fires late, so listeners that need the current selection call this first. */
  const syncSelection = () => {
    if (input.isComposing || !hasFocus(field)) return;
    const selection = readSelection(field);
    if (selection) input.select(selection.start, selection.end);
    // Quick taps on an empty field can select something outside it, and typed text would be lost.
    else select(field, input.start, input.end);
  };
  document.addEventListener('selectionchange', syncSelection, controller);
  on('click', syncSelection);
  on('focus', () => {
    // Restores the caret. If the user has tapped the field, the browser moves the caret there afterwards.
    select(field, input.start, input.end);
    input.focus();
  });
  on('blur', () => input.blur());

  on('input', () => input.applyInput(readText(field), caret()));
  on('compositionstart', () => input.startComposing());
  on('compositionend', () => input.endComposing(readText(field), caret()));
  on('beforeinput', (event) => {
    // Some keyboards paste from their own clipboard as "insertText". Only pasted text has line breaks.
    const isPaste = event.inputType === 'insertText' && event.data?.includes('\n');
    const edit = customEdits[isPaste ? 'insertFromPaste' : event.inputType];
    if (!edit) return;
    event.preventDefault();
    // Rendering the change ends the browser's composition without a `compositionend` event.
    input.finishComposing();
    syncSelection();
    edit(input, event);
  });
  on('keydown', (event) => {
    const key = (event.ctrlKey || event.metaKey) && !event.isComposing && event.key.toLowerCase();
    if (key !== 'z' && key !== 'y') return;
    event.preventDefault();
    if (key === 'z' && !event.shiftKey) input.undo();
    else input.redo();
  });
  for (const name of ['copy', 'cut'] as const)
    on(name, (event) => {
      event.preventDefault();
      syncSelection();
      if (input.selectedText === '') return;
      event.clipboardData?.setData('text/plain', input.selectedText);
      if (name === 'cut') input.insert('');
    });
  return () => controller.abort();
}

/**
 * Edits that replace the browser's own, by `inputType`. The browser's undo doesn't know tokens, and its line
 * breaks and pastes can insert HTML elements.
 */
const customEdits: Record<string, (input: RichInputState, event: InputEvent) => void> = {
  historyUndo: (input) => input.undo(),
  historyRedo: (input) => input.redo(),
  insertLineBreak: (input) => input.insert('\n'),
  insertParagraph: (input) => input.insert('\n'),
  insertFromPaste: (input, event) => {
    const text = event.dataTransfer?.getData('text/plain') ?? event.data ?? '';
    // A pasted picture has no text. It must not replace the selection.
    if (text !== '') input.insert(text.replaceAll('\r\n', '\n'));
  },
};
