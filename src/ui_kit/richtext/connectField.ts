import { autorun } from 'mobx';
import { colourTokens } from './colourTokens';
import { drawText, offsetOf, pointAt, readText, shows } from './fieldText';
import type { RichInputState } from './RichInputState';

/** Keeps an editable element and the state of its text alike, whichever of them changes. */
export function connectField(field: HTMLElement, input: RichInputState): () => void {
  const signal = new AbortController();
  const on = <Name extends keyof HTMLElementEventMap>(
    name: Name,
    listener: (event: HTMLElementEventMap[Name]) => void,
  ) => field.addEventListener(name, listener, signal);

  const selection = () => {
    const range = document.getSelection()?.rangeCount ? document.getSelection()!.getRangeAt(0) : undefined;
    if (!range || !field.contains(range.startContainer) || !field.contains(range.endContainer))
      return undefined;
    return {
      start: offsetOf(field, range.startContainer, range.startOffset),
      end: offsetOf(field, range.endContainer, range.endOffset),
    };
  };
  const caret = () => selection()?.end ?? readText(field).length;

  const draw = () => {
    const { text, tokens, start, end, composing } = input;
    const drawn = readText(field) === text && (composing || shows(field, text, tokens));
    if (!drawn) {
      drawText(field, text, tokens);
      if (end === text.length) field.scrollTop = Number.MAX_SAFE_INTEGER;
    }
    colourTokens(field, tokens);
    if (composing || document.activeElement !== field) return;
    const current = selection();
    if (current?.start === start && current.end === end) return;
    document.getSelection()?.setBaseAndExtent(...pointAt(field, start), ...pointAt(field, end));
  };

  on('input', () => input.typed(readText(field), caret()));
  on('compositionstart', () => input.startComposing());
  on('compositionend', () => input.endComposing(readText(field), caret()));
  on('beforeinput', (event) => {
    const own = ownEdits[event.inputType];
    if (!own || event.isComposing) return;
    event.preventDefault();
    own(input, event);
  });
  for (const name of ['copy', 'cut'] as const)
    on(name, (event) => {
      event.preventDefault();
      event.clipboardData?.setData('text/plain', input.selectedText);
      if (name === 'cut') input.insert('');
    });
  on('focus', () => input.focus());
  on('blur', () => input.blur());
  const follow = () => {
    const current = !input.composing && document.activeElement === field && selection();
    if (current) input.select(current.start, current.end);
  };
  document.addEventListener('selectionchange', follow, signal);

  const stops = [
    autorun(draw),
    autorun(() => {
      if (input.focused === (document.activeElement === field)) return;
      if (input.focused) field.focus({ preventScroll: true });
      else field.blur();
    }),
    () => colourTokens(field, []),
    () => signal.abort(),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

/** What the browser would do differently: its own undo doesn't know of tokens, its breaks and pastes bring markup. */
const ownEdits: Record<string, (input: RichInputState, event: InputEvent) => void> = {
  historyUndo: (input) => input.undo(),
  historyRedo: (input) => input.redo(),
  insertLineBreak: (input) => input.insert('\n'),
  insertParagraph: (input) => input.insert('\n'),
  insertFromPaste: (input, event) => {
    const text = event.dataTransfer?.getData('text/plain') ?? event.data ?? '';
    input.insert(text.replaceAll('\r\n', '\n'));
  },
};
