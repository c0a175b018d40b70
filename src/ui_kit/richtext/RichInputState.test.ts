import { beforeEach, expect, it, vi } from 'vitest';
import { overlay } from '../feedback/overlay';
import { parseRichText } from './parseRichText';
import { RichInputState } from './RichInputState';

let input: RichInputState;

/** The text with its selection: "a|b", or "a[b]" where it holds something. */
const shown = () => {
  const { text, start, end, selectedText } = input;
  return text.slice(0, start) + (selectedText ? `{${selectedText}}` : '|') + text.slice(end);
};

/** What a keyboard leaves in the field; "|" is where its caret stands then. */
const type = (text: string) => input.typed(text.replace('|', ''), text.indexOf('|'));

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
  // Two tokens that a deletion cuts into, and the word between them.
  ['@林屿 和 #a b', '@林| b', '|b'],
  // A name isn't one before its space, and none reaches into the next line.
  ['@林屿', '@林|', '@林|'],
  ['@林屿\nyes ', '@林屿\nyes|', '@林屿\nyes|'],
  ['aaa', 'a|a', 'a|a'],
])('%j under a keyboard that leaves %j becomes %j', (before, after, expected) => {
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
])('the delete key takes the last of %j as a whole', (before, expected) => {
  start(before);
  input.deleteBackward();
  expect(shown()).toBe(expected);
});

it('inserts at the caret, in place of what is selected, and appends at the end', () => {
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

it('takes no more than fits, and cuts no character in two', () => {
  start('123456789012345678', 3);
  input.insert('👍👍');
  expect(shown()).toBe('123👍|456789012345678');
  type('123👍x|456789012345678');
  expect(shown()).toBe('123👍|456789012345678');
  start('123456789012345', 3);
  input.insert('x[1003]');
  expect(shown()).toBe('123x|456789012345');
});

it('leaves a word alone until the input method is done with it', () => {
  start('hi @林屿 ');
  input.startComposing();
  type("hi @林屿 ni'hao-ni'hao|");
  expect(input.text).toBe("hi @林屿 ni'hao-ni'hao");
  input.endComposing('hi @林屿 你好', 10);
  expect(shown()).toBe('hi @林屿 你好|');
  // An input method that goes back into a word may shorten a name, too.
  input.startComposing();
  type('hi @林| 你好');
  expect(shown()).toBe('hi @林| 你好');
  input.endComposing('hi @林 你好', 5);
  expect(shown()).toBe('hi |你好');
  // One that corrects a word deletes nothing.
  start('go #hiknig now', 10);
  input.startComposing();
  input.endComposing('go #hiking now', 10);
  expect(shown()).toBe('go #hiking| now');
});

it('keeps a tag behind which two spaces become a full stop', () => {
  vi.useFakeTimers();
  for (const [written, pause, expected] of [
    ['see #a ', 5, 'see #a. |'],
    ['come @home ', 5, 'come @home. |'],
    // Somebody has deleted it, and goes on.
    ['see #a ', 200, 'see . |'],
  ] as const) {
    start(written);
    type(`${written.slice(0, -1)}|`);
    vi.advanceTimersByTime(pause);
    type(`${input.text}. |`);
    expect(shown()).toBe(expected);
  }
  vi.useRealTimers();
  // A Mac puts the full stop there in one go.
  start('see #a ');
  type('see #a. |');
  expect(shown()).toBe('see #a. |');
});

it('says that a text is too long, rather than to lose its end in silence', () => {
  const before = overlay.toast;
  start('hi ');
  input.insert('x'.repeat(17));
  expect(overlay.toast).toBe(before);
  start('hi ');
  input.insert('x'.repeat(18));
  expect(input.text.length).toBe(20);
  expect(overlay.toast).not.toBe(before);
});

it('knows only the tokens that its page has a use for', () => {
  input = new RichInputState(50, ['topic']);
  start('@a#徒步 [1003]');
  expect(input.tokens.map(({ text }) => text)).toEqual(['#徒步 ']);
  start('#徒步\n#咖');
  expect(input.tokens.map(({ text }) => text)).toEqual(['#徒步']);
});

it('undoes words, and tokens as the one thing that they are', () => {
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
