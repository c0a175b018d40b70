/*
 * Tests the editing rules of `RichInputState` without a text field. A test sets up a text with
 * `startWith`, edits it through `type` or a method of the state, and compares `shownText`, which
 * shows text and caret in one string. `type` passes the complete text after the edit, as a
 * keyboard would leave it, so the state itself has to work out what changed and whether a mention,
 * hashtag or sticker was hit.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { overlay } from '../feedback/overlay';
import { parseRichText } from './parseRichText';
import { RichInputState } from './RichInputState';
import { WORD_JOINER } from './wordJoiner';

const MAX_LENGTH = 20;

let input: RichInputState;

// Each test gets a new state, so that no text or undo history leaks from one test into the next.
beforeEach(() => {
  input = new RichInputState(MAX_LENGTH);
});

/** The text, with the caret as "|". */
const shownText = () => `${input.text.slice(0, input.start)}|${input.text.slice(input.end)}`;

/** Simulates an edit by the keyboard that results in `text`, with the caret at "|". */
const type = (text: string) => input.applyInput(text.replace('|', ''), text.indexOf('|'));

/** Starts with this text. The user can mention 林屿 and A Che. */
function startWith(text: string, caret = text.length) {
  // The nicknames listed here are the ones that the state knows from the start, with their user
  // IDs.
  input.reset(text, { 林屿: 7, 'A Che': 8 });
  input.select(caret, caret);
}

describe('a deletion in the text field', () => {
  it.each([
    ['a mention', { before: 'hi @林屿 ', typed: 'hi @林屿|', after: 'hi |' }],
    ['a mention with the caret in its middle', { before: 'hi @林屿 x', typed: 'hi @|屿 x', after: 'hi |x' }],
    ['a mention with a space', { before: 'hi @A Che x', typed: 'hi @A Che|x', after: 'hi |x' }],
    ['a hashtag', { before: 'a#tag b', typed: 'a|tag b', after: 'a|b' }],
    ['a sticker', { before: 'a[1003]b', typed: 'a[1003|b', after: 'a|b' }],
    ['all tokens that it touches', { before: '@林屿 和 #a b', typed: '@林| b', after: '|b' }],
  ])('removes %s as a whole', (_, { before, typed, after }) => {
    startWith(before);
    type(typed);
    expect(shownText()).toBe(after);
  });

  it.each([
    ['an unknown code in brackets', { before: 'a[hey]b', typed: 'a[hey|b' }],
    ['a name without a space after it', { before: '@林屿', typed: '@林|' }],
    ['a name before a line break', { before: '@林屿\nyes ', typed: '@林屿\nyes|' }],
    ['plain text', { before: 'aaa', typed: 'a|a' }],
  ])('removes %s letter by letter', (_, { before, typed }) => {
    startWith(before);
    type(typed);
    expect(shownText()).toBe(typed);
  });
});

// These characters consist of several code units. The family is three emoji with two joiners, 8
// units in all, and the thumb with its skin tone has 4. Deleting a single unit would leave a
// broken character.
describe('RichInputState.deleteBackward', () => {
  it.each([
    ['a whole family emoji', { before: '好👨‍👩‍👧', after: '好|' }],
    ['a whole emoji with a skin tone', { before: '好👍🏽', after: '好|' }],
    ['a whole sticker', { before: '好[1003]', after: '好|' }],
    ['a single bracket', { before: 'a]', after: 'a|' }],
    ['a whole mention', { before: '@林屿 ', after: '|' }],
    ['nothing from an empty text', { before: '', after: '|' }],
  ])('deletes %s', (_, { before, after }) => {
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
    // The token covers "@", two letters and the space, so `end` is 4, the index of "安".
    expect(input.tokens).toEqual([{ kind: 'mention', start: 0, end: 4, text: '@南风 ', userId: 9 }]);
  });

  it('appends text at the end, even if the caret is elsewhere', () => {
    startWith('早安', 0);
    input.append('[1003]');
    expect(shownText()).toBe('早安[1003]|');
  });

  // Mentions are looked up by name, so two users called Leo need different names in the text. An
  // invisible word joiner tells them apart, and removing it gives three equal names. The third
  // mention reuses the entry of user 1, which leaves two entries for three mentions.
  it('can mention two people with the same nickname', () => {
    const userIds = [1, 2, 1];
    for (const userId of userIds) input.addMention({ nickname: 'Leo', userId });
    const pieces = parseRichText(input.text, { mentions: input.remainingMentions });
    const mentionedIds = pieces.flatMap((piece) => (piece.kind === 'mention' ? piece.userId : []));
    expect(mentionedIds).toEqual(userIds);
    expect(Object.values(input.remainingMentions)).toEqual([1, 2]);
    expect(input.text.replaceAll(WORD_JOINER, '')).toBe('@Leo @Leo @Leo ');
  });

  it.each([
    { text: '@a#徒步 [1003]', tokens: ['#徒步 '] },
    { text: '#徒步\n#咖', tokens: ['#徒步'] },
  ])('finds $tokens in $text if only hashtags are allowed', ({ text, tokens }) => {
    input = new RichInputState(50, ['topic']);
    startWith(text);
    expect(input.tokens.map((token) => token.text)).toEqual(tokens);
  });
});

describe('the length limit of a text field', () => {
  // 18 of 20 characters are taken, and an emoji counts as two, so only the first one fits.
  it('truncates inserted text without splitting an emoji', () => {
    startWith('123456789012345678', 3);
    input.insert('👍👍');
    expect(shownText()).toBe('123👍|456789012345678');
  });

  // 5 characters are free. The "x" takes one, and the sticker code needs 6, so it is dropped as a
  // whole.
  it('truncates inserted text without splitting a sticker', () => {
    startWith('123456789012345', 3);
    input.insert('x[1003]');
    expect(shownText()).toBe('123x|456789012345');
  });

  // 3 + 2 + 15 characters fill the field exactly. The typed "x" is discarded, and the caret
  // returns to its place after the emoji.
  it('rejects typed text if the field is full', () => {
    startWith('123👍456789012345678', 5);
    type('123👍x|456789012345678');
    expect(shownText()).toBe('123👍|456789012345678');
  });

  it.each([
    ['shows no toast if the text just fits', { length: MAX_LENGTH, showsToast: false }],
    ['shows a toast if the text is one character too long', { length: MAX_LENGTH + 1, showsToast: true }],
  ])('%s', (_, { length, showsToast }) => {
    // The overlay is shared by all tests, so a toast from an earlier one could still be open.
    overlay.closeToast();
    input.insert('x'.repeat(length));
    expect(input.text).toHaveLength(MAX_LENGTH);
    expect(overlay.toast !== undefined).toBe(showsToast);
  });
});

describe('while an input method composes a word, the text field', () => {
  it('shows the unfinished word unchanged', () => {
    startWith('hi @林屿 ');
    input.startComposing();
    type("hi @林屿 ni'hao-ni'hao|");
    expect(input.text).toBe("hi @林屿 ni'hao-ni'hao");
    input.endComposing('hi @林屿 你好', 10);
    expect(shownText()).toBe('hi @林屿 你好|');
  });

  it('doesn’t remove a partly deleted mention yet', () => {
    startWith('hi @林屿 你好');
    input.startComposing();
    type('hi @林| 你好');
    expect(shownText()).toBe('hi @林| 你好');
    input.endComposing('hi @林 你好', 5);
    expect(shownText()).toBe('hi |你好');
  });

  // The edit changes letters within the hashtag, but replaces them instead of just deleting them,
  // so the token stays.
  it('doesn’t delete a hashtag when autocorrection changes its spelling', () => {
    startWith('go #hiknig now', 10);
    input.startComposing();
    input.endComposing('go #hiking now', 10);
    expect(shownText()).toBe('go #hiking| now');
  });
});

describe('a hashtag or a mention', () => {
  // The two delays lie on either side of the 80 ms within which `FullStopShortcut` takes two edits
  // for one key press. The fake clock makes them exact.
  const KEY_PRESS_MS = 5;
  const PAUSE_MS = 200;

  beforeEach(() => {
    vi.useFakeTimers();
  });
  afterEach(() => {
    vi.useRealTimers();
  });

  /** Simulates a phone's keyboard, which deletes the first space and then inserts a full stop. */
  function replaceSpace({ delayMs }: { delayMs: number }) {
    type(`${input.text.slice(0, -1)}|`);
    vi.advanceTimersByTime(delayMs);
    // `input.text` is read again, because the first edit has already removed the whole token: "see
    // #a " is now "see ". If the second edit comes soon enough, the state goes back to "see #a"
    // and adds the full stop there.
    type(`${input.text}. |`);
  }

  it.each([
    ['hashtag', { before: 'see #a ', after: 'see #a. |' }],
    ['mention', { before: 'come @home ', after: 'come @home. |' }],
  ])('stays when the keyboard turns two spaces into a full stop in two edits: %s', (_, { before, after }) => {
    startWith(before);
    replaceSpace({ delayMs: KEY_PRESS_MS });
    expect(shownText()).toBe(after);
  });

  it('stays when the keyboard turns two spaces into a full stop in a single edit', () => {
    startWith('see #a ');
    type('see #a. |');
    expect(shownText()).toBe('see #a. |');
  });

  it('stays deleted when the user types a full stop after deleting the hashtag', () => {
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

  // Five key presses make only two undo steps. The space belongs to the word after it, so undoing
  // "hi th" gives "hi" without a space. Adding and deleting the mention are steps of their own.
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

  // Typing "!" after the undo discards the undone step, so `redo` has nothing to restore.
  it('don’t overwrite text that was typed after an undo', () => {
    type('hi|');
    type('hi |');
    undo();
    type('hi!|');
    input.redo();
    expect(shownText()).toBe('hi!|');
  });
});
