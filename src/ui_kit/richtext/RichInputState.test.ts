import { beforeEach, describe, expect, it, vi } from 'vitest';
import { overlay } from '../feedback/overlay';
import { parseRichText } from './parseRichText';
import { RichInputState } from './RichInputState';
import { WORD_JOINER } from './wordJoiner';

const MAX_LENGTH = 20;

let input: RichInputState;

beforeEach(() => {
  input = new RichInputState(MAX_LENGTH);
});

/** The text, with the caret as "|". */
const shownText = () => `${input.text.slice(0, input.start)}|${input.text.slice(input.end)}`;

/** Simulates an edit by the keyboard that results in `text`, with the caret at "|". */
const type = (text: string) => input.applyInput(text.replace('|', ''), text.indexOf('|'));

/** Starts with a text in which 林屿 and A Che can be mentioned. */
function startWith(text: string, caret = text.length) {
  input.reset(text, { 林屿: 7, 'A Che': 8 });
  input.select(caret, caret);
}

describe('a deletion in the text field', () => {
  it.each([
    { token: 'a mention', before: 'hi @林屿 ', typed: 'hi @林屿|', after: 'hi |' },
    { token: 'a mention from its middle', before: 'hi @林屿 x', typed: 'hi @|屿 x', after: 'hi |x' },
    { token: 'a mention with a space', before: 'hi @A Che x', typed: 'hi @A Che|x', after: 'hi |x' },
    { token: 'a topic', before: 'a#tag b', typed: 'a|tag b', after: 'a|b' },
    { token: 'a sticker', before: 'a[1003]b', typed: 'a[1003|b', after: 'a|b' },
    { token: 'all tokens that it touches', before: '@林屿 和 #a b', typed: '@林| b', after: '|b' },
  ])('removes $token as a whole', ({ before, typed, after }) => {
    startWith(before);
    type(typed);
    expect(shownText()).toBe(after);
  });

  it.each([
    { text: 'an unknown code in brackets', before: 'a[hey]b', typed: 'a[hey|b' },
    { text: 'a name without a space after it', before: '@林屿', typed: '@林|' },
    { text: 'a name before a line break', before: '@林屿\nyes ', typed: '@林屿\nyes|' },
    { text: 'plain text', before: 'aaa', typed: 'a|a' },
  ])('removes $text letter by letter', ({ before, typed }) => {
    startWith(before);
    type(typed);
    expect(shownText()).toBe(typed);
  });
});

describe('RichInputState.deleteBackward', () => {
  it.each([
    { last: 'a family emoji', before: '好👨‍👩‍👧', after: '好|' },
    { last: 'an emoji with a skin tone', before: '好👍🏽', after: '好|' },
    { last: 'a sticker', before: '好[1003]', after: '好|' },
    { last: 'a bracket', before: 'a]', after: 'a|' },
    { last: 'a mention', before: '@林屿 ', after: '|' },
    { last: 'nothing', before: '', after: '|' },
  ])('deletes $last as a whole', ({ before, after }) => {
    startWith(before);
    input.deleteBackward();
    expect(shownText()).toBe(after);
  });
});

describe('RichInputState', () => {
  it('inserts text at the caret', () => {
    startWith('早安', 1);
    input.insert('上');
    expect(shownText()).toBe('早上|安');
  });

  it('replaces the selection with a mention', () => {
    startWith('早上安');
    input.select(0, 2);
    input.addMention({ nickname: '南风', userId: 9 });
    expect(shownText()).toBe('@南风 |安');
    expect(input.tokens).toEqual([{ kind: 'mention', start: 0, end: 4, text: '@南风 ', userId: 9 }]);
  });

  it('appends text at the end, wherever the caret is', () => {
    startWith('早安', 0);
    input.append('[1003]');
    expect(shownText()).toBe('早安[1003]|');
  });

  it('can mention two people with the same nickname', () => {
    const userIds = [1, 2, 1];
    for (const userId of userIds) input.addMention({ nickname: 'Leo', userId });
    const pieces = parseRichText(input.text, { mentions: input.mentioned });
    const mentionedIds = pieces.flatMap((piece) => (piece.kind === 'mention' ? piece.userId : []));
    expect(mentionedIds).toEqual(userIds);
    expect(Object.values(input.mentioned)).toEqual([1, 2]);
    expect(input.text.replaceAll(WORD_JOINER, '')).toBe('@Leo @Leo @Leo ');
  });

  it.each([
    { kinds: ['topic'] as const, text: '@a#徒步 [1003]', tokens: ['#徒步 '] },
    { kinds: ['topic'] as const, text: '#徒步\n#咖', tokens: ['#徒步'] },
  ])('finds only $tokens in $text if the token kinds are $kinds', ({ kinds, text, tokens }) => {
    input = new RichInputState(50, kinds);
    startWith(text);
    expect(input.tokens.map((token) => token.text)).toEqual(tokens);
  });
});

describe('the length limit', () => {
  it('truncates inserted text without splitting an emoji', () => {
    startWith('123456789012345678', 3);
    input.insert('👍👍');
    expect(shownText()).toBe('123👍|456789012345678');
  });

  it('truncates inserted text without splitting a sticker', () => {
    startWith('123456789012345', 3);
    input.insert('x[1003]');
    expect(shownText()).toBe('123x|456789012345');
  });

  it('rejects typed text if the field is full', () => {
    startWith('123👍456789012345678', 5);
    type('123👍x|456789012345678');
    expect(shownText()).toBe('123👍|456789012345678');
  });

  it.each([
    { result: 'shows no toast', length: MAX_LENGTH, showsToast: false },
    { result: 'shows a toast', length: MAX_LENGTH + 1, showsToast: true },
  ])('$result if the text would have $length characters', ({ length, showsToast }) => {
    overlay.closeToast();
    input.insert('x'.repeat(length));
    expect(input.text).toHaveLength(MAX_LENGTH);
    expect(overlay.toast !== undefined).toBe(showsToast);
  });
});

describe('while an input method composes a word, the text field', () => {
  it('shows the unfinished word as it is', () => {
    startWith('hi @林屿 ');
    input.startComposing();
    type("hi @林屿 ni'hao-ni'hao|");
    expect(input.text).toBe("hi @林屿 ni'hao-ni'hao");
    input.endComposing('hi @林屿 你好', 10);
    expect(shownText()).toBe('hi @林屿 你好|');
  });

  it('deletes a shortened mention only when the word is finished', () => {
    startWith('hi @林屿 你好');
    input.startComposing();
    type('hi @林| 你好');
    expect(shownText()).toBe('hi @林| 你好');
    input.endComposing('hi @林 你好', 5);
    expect(shownText()).toBe('hi |你好');
  });

  it('keeps a topic in which autocorrection fixes a typo', () => {
    startWith('go #hiknig now', 10);
    input.startComposing();
    input.endComposing('go #hiking now', 10);
    expect(shownText()).toBe('go #hiking| now');
  });
});

describe('a full stop that the keyboard inserts in place of two spaces', () => {
  const KEY_PRESS_MS = 5;
  const PAUSE_MS = 200;

  /** Simulates a phone's keyboard, which deletes the first space and then inserts a full stop. */
  function replaceSpace({ delayMs }: { delayMs: number }) {
    vi.useFakeTimers();
    type(`${input.text.slice(0, -1)}|`);
    vi.advanceTimersByTime(delayMs);
    type(`${input.text}. |`);
    vi.useRealTimers();
  }

  it.each([
    { token: 'topic', before: 'see #a ', after: 'see #a. |' },
    { token: 'mention', before: 'come @home ', after: 'come @home. |' },
  ])('keeps the $token before it', ({ before, after }) => {
    startWith(before);
    replaceSpace({ delayMs: KEY_PRESS_MS });
    expect(shownText()).toBe(after);
  });

  it('keeps the topic before it if the keyboard replaces both spaces in one step', () => {
    startWith('see #a ');
    type('see #a. |');
    expect(shownText()).toBe('see #a. |');
  });

  it('is distinguished from a full stop that the user types after deleting a space', () => {
    startWith('see #a ');
    replaceSpace({ delayMs: PAUSE_MS });
    expect(shownText()).toBe('see . |');
  });
});

describe('undo and redo', () => {
  const undo = () => {
    input.undo();
    return shownText();
  };

  it('restore whole words and mentions', () => {
    for (const text of ['h|', 'hi|', 'hi |', 'hi t|', 'hi th|']) type(text);
    input.addMention({ nickname: '林屿', userId: 7 });
    input.deleteBackward();
    expect(shownText()).toBe('hi th|');
    expect(undo()).toBe('hi th@林屿 |');
    expect(undo()).toBe('hi th|');
    expect(undo()).toBe('hi|');
    expect(undo()).toBe('|');
    input.redo();
    expect(shownText()).toBe('hi|');
  });

  it('keep what the user has typed after an undo', () => {
    type('hi|');
    type('hi |');
    undo();
    type('hi!|');
    input.redo();
    expect(shownText()).toBe('hi!|');
  });
});
