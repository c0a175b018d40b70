import { beforeEach, expect, it, vi } from 'vitest';
import { overlay } from '../feedback/overlay';
import { parseRichText } from './parseRichText';
import { RichInputState } from './RichInputState';

let input: RichInputState;

/** The text with its selection: "a|b" if the selection is empty, else "a{b}". */
const shown = () => {
  const { text, start, end, selectedText } = input;
  return text.slice(0, start) + (selectedText ? `{${selectedText}}` : '|') + text.slice(end);
};

/** Simulates an edit by the keyboard that results in `text`, with the caret at "|". */
const type = (text: string) => input.applyInput(text.replace('|', ''), text.indexOf('|'));

const start = (text: string, caret = text.length) => {
  input.reset(text, { 林屿: 7, 'A Che': 8 });
  input.select(caret, caret);
};

beforeEach(() => {
  input = new RichInputState(20);
});

it.each([
  ['hi @林屿 ', 'hi @林屿|', 'hi |'],
  ['hi @林屿 x', 'hi @|屿 x', 'hi |x'],
  ['hi @A Che x', 'hi @A Che|x', 'hi |x'],
  ['a#tag b', 'a|tag b', 'a|b'],
  ['a[1003]b', 'a[1003|b', 'a|b'],
  ['a[hey]b', 'a[hey|b', 'a[hey|b'],
  // The deletion starts in one token and ends in another.
  ['@林屿 和 #a b', '@林| b', '|b'],
  // A mention without a space after it isn't a token.
  ['@林屿', '@林|', '@林|'],
  ['@林屿\nyes ', '@林屿\nyes|', '@林屿\nyes|'],
  ['aaa', 'a|a', 'a|a'],
])('deletes tokens only as a whole: in %j, an edit to %j results in %j', (before, after, expected) => {
  start(before);
  type(after);
  expect(shown()).toBe(expected);
});

it.each([
  ['好👨‍👩‍👧', '好|'],
  ['好👍🏽', '好|'],
  ['好[1003]', '好|'],
  ['a]', 'a|'],
  ['@林屿 ', '|'],
  ['', '|'],
])('deletes the last emoji, sticker or mention of %j with one backspace', (before, expected) => {
  start(before);
  input.deleteBackward();
  expect(shown()).toBe(expected);
});

it('inserts text at the caret or in place of the selection, and appends text at the end', () => {
  start('早安', 1);
  input.insert('上');
  expect(shown()).toBe('早上|安');
  input.select(0, 2);
  input.addMention({ nickname: '南风', userId: 9 });
  expect(shown()).toBe('@南风 |安');
  expect(input.tokens).toEqual([{ kind: 'mention', start: 0, end: 4, text: '@南风 ', userId: 9 }]);
  input.append('[1003]');
  expect(shown()).toBe('@南风 安[1003]|');
});

it('mentions both of two people with the same nickname', () => {
  input.addMention({ nickname: 'Leo', userId: 1 });
  input.addMention({ nickname: 'Leo', userId: 2 });
  input.addMention({ nickname: 'Leo', userId: 1 });
  expect(Object.values(input.mentioned)).toEqual([1, 2]);
  const pieces = parseRichText(input.text, { mentions: input.mentioned });
  expect(pieces.flatMap((piece) => (piece.kind === 'mention' ? piece.userId : []))).toEqual([1, 2, 1]);
  expect(input.text.replaceAll('\u2060', '')).toBe('@Leo @Leo @Leo ');
});

it('truncates inserted text at the length limit without cutting an emoji or sticker in two', () => {
  start('123456789012345678', 3);
  input.insert('👍👍');
  expect(shown()).toBe('123👍|456789012345678');
  type('123👍x|456789012345678');
  expect(shown()).toBe('123👍|456789012345678');
  start('123456789012345', 3);
  input.insert('x[1003]');
  expect(shown()).toBe('123x|456789012345');
});

it('does not change a word while an input method composes it', () => {
  start('hi @林屿 ');
  input.startComposing();
  type("hi @林屿 ni'hao-ni'hao|");
  expect(input.text).toBe("hi @林屿 ni'hao-ni'hao");
  input.endComposing('hi @林屿 你好', 10);
  expect(shown()).toBe('hi @林屿 你好|');
  // An input method can also edit a word that was already there. Here, it shortens a mention.
  input.startComposing();
  type('hi @林| 你好');
  expect(shown()).toBe('hi @林| 你好');
  input.endComposing('hi @林 你好', 5);
  expect(shown()).toBe('hi |你好');
  // An autocorrection inside a topic doesn't delete the topic.
  start('go #hiknig now', 10);
  input.startComposing();
  input.endComposing('go #hiking now', 10);
  expect(shown()).toBe('go #hiking| now');
});

it('keeps a topic or mention when the keyboard replaces two spaces after it with a full stop', () => {
  vi.useFakeTimers();
  for (const [written, pause, expected] of [
    ['see #a ', 5, 'see #a. |'],
    ['come @home ', 5, 'come @home. |'],
    // After a pause, the deletion was a key press of its own, and has deleted the topic.
    ['see #a ', 200, 'see . |'],
  ] as const) {
    start(written);
    type(`${written.slice(0, -1)}|`);
    vi.advanceTimersByTime(pause);
    type(`${input.text}. |`);
    expect(shown()).toBe(expected);
  }
  vi.useRealTimers();
  // macOS inserts the full stop in one step.
  start('see #a ');
  type('see #a. |');
  expect(shown()).toBe('see #a. |');
});

it('shows a toast only when inserted text is truncated', () => {
  const before = overlay.toast;
  start('hi ');
  input.insert('x'.repeat(17));
  expect(overlay.toast).toBe(before);
  start('hi ');
  input.insert('x'.repeat(18));
  expect(input.text.length).toBe(20);
  expect(overlay.toast).not.toBe(before);
});

it('recognises only the kinds of tokens that it was created with', () => {
  input = new RichInputState(50, ['topic']);
  start('@a#徒步 [1003]');
  expect(input.tokens.map(({ text }) => text)).toEqual(['#徒步 ']);
  start('#徒步\n#咖');
  expect(input.tokens.map(({ text }) => text)).toEqual(['#徒步']);
});

it('undoes and redoes words and mentions as a whole', () => {
  for (const text of ['h|', 'hi|', 'hi |', 'hi t|', 'hi th|']) type(text);
  input.addMention({ nickname: '林屿', userId: 7 });
  input.deleteBackward();
  expect(shown()).toBe('hi th|');
  const steps = [1, 2, 3, 4].map(() => {
    input.undo();
    return shown();
  });
  expect(steps).toEqual(['hi th@林屿 |', 'hi th|', 'hi|', '|']);
  input.redo();
  expect(shown()).toBe('hi|');
  type('hi!|');
  input.redo();
  expect(shown()).toBe('hi!|');
});
