import { autorun, reaction } from 'mobx';
import { colourTokens } from './colourTokens';
import { readSelection, select } from './fieldCaret';
import { drawText, readText, shows } from './fieldText';
import type { RichInputState } from './RichInputState';

/** Keeps an editable element and the state of its text alike, whichever of them changes. */
export function connectField(field: HTMLElement, input: RichInputState): () => void {
  const stops = [
    autorun(() => draw(field, input)),
    // Before the focus comes: it brings the caret to where the state has it.
    listen(field, input),
    reaction(
      () => input.focused,
      (focused) => {
        if (focused === isFocused(field)) return;
        if (focused) focus(field);
        else field.blur();
      },
      { fireImmediately: true },
    ),
  ];
  return () => {
    for (const stop of stops) stop();
    colourTokens(field, []);
    input.finishComposing();
    // A page that comes back doesn't call the keyboard by itself.
    input.blur();
  };
}

function focus(field: HTMLElement): void {
  field.focus({ preventScroll: true });
  // A sheet that has just closed still holds the page below it until that is drawn.
  if (!isFocused(field)) requestAnimationFrame(() => field.focus({ preventScroll: true }));
}

const isFocused = (field: HTMLElement) => document.activeElement === field;

/** Touches the element only where it differs: what was typed into it stands there already. */
function draw(field: HTMLElement, input: RichInputState): void {
  const { text, tokens, start, end, composing } = input;
  if (composing ? readText(field) !== text : !shows(field, text, tokens)) drawText(field, text, tokens);
  // The browser scrolls only as far as the letters reach, and cuts off the rest of the last line.
  if (end === text.length) field.scrollTop = Number.MAX_SAFE_INTEGER;
  colourTokens(field, tokens);
  // A selection would take the focus along.
  if (composing || !isFocused(field)) return;
  const current = readSelection(field);
  if (current?.start !== start || current.end !== end) select(field, start, end);
}

function listen(field: HTMLElement, input: RichInputState): () => void {
  const signal = new AbortController();
  const on = <Name extends keyof HTMLElementEventMap>(
    name: Name,
    listener: (event: HTMLElementEventMap[Name]) => void,
  ) => field.addEventListener(name, listener, signal);

  const caret = () => readSelection(field)?.end ?? input.text.length;
  /** The browser tells late of a caret that has moved: whatever depends on it looks for itself. */
  const followCaret = () => {
    if (input.composing || !isFocused(field)) return;
    const selection = readSelection(field);
    if (selection) input.select(selection.start, selection.end);
    // Quick taps on an empty field select what stands before it: whatever is typed then would go nowhere.
    else select(field, input.start, input.end);
  };
  document.addEventListener('selectionchange', followCaret, signal);
  on('click', followCaret);
  on('focus', () => {
    // Without a tap that says where, the caret is back where it was.
    select(field, input.start, input.end);
    input.focus();
  });
  on('blur', () => input.blur());

  on('input', () => input.typed(readText(field), caret()));
  on('compositionstart', () => input.startComposing());
  on('compositionend', () => input.endComposing(readText(field), caret()));
  on('beforeinput', (event) => {
    // Keyboards offer what was copied before, and it may have several lines.
    const isPasted = event.inputType === 'insertText' && event.data?.includes('\n');
    const edit = ownEdits[isPasted ? 'insertFromPaste' : event.inputType];
    if (!edit) return;
    event.preventDefault();
    // What is drawn anew ends the browser's own composition, and it tells nobody.
    input.finishComposing();
    followCaret();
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
      followCaret();
      if (input.selectedText === '') return;
      event.clipboardData?.setData('text/plain', input.selectedText);
      if (name === 'cut') input.insert('');
    });
  return () => signal.abort();
}

/** What the browser would do otherwise: its undo knows of no tokens, its breaks and pastes may bring markup. */
const ownEdits: Record<string, (input: RichInputState, event: InputEvent) => void> = {
  historyUndo: (input) => input.undo(),
  historyRedo: (input) => input.redo(),
  insertLineBreak: (input) => input.insert('\n'),
  insertParagraph: (input) => input.insert('\n'),
  insertFromPaste: (input, event) => {
    const text = event.dataTransfer?.getData('text/plain') ?? event.data ?? '';
    // A picture takes no words away.
    if (text !== '') input.insert(text.replaceAll('\r\n', '\n'));
  },
};
