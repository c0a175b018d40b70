import { makeAutoObservable } from 'mobx';
import { t } from '@/app/texts/texts';
import { showToast } from '../feedback/overlay';
import { applyChange, backspace, type Change, changeBetween, type Draft } from './editText';
import { allKinds, findTokens, type Token } from './inputTokens';
import { type Mentions, type Piece, parseRichText } from './parseRichText';

const MARK = /^\p{P}/u;
/** In ms: no finger is as quick as a keyboard that does two things in one. */
const isNow = (time: number) => performance.now() - time < 80;

/**
 * The text of a `RichInput` with its selection, owned by the page's controller. What is stored or sent is `text`
 * and `mentions`: both are plain values, and `tokens` follows from them.
 */
export class RichInputState {
  text = '';
  start = 0;
  end = 0;
  /** The ids of those who were picked, by name. */
  mentions: Mentions = {};
  /** Whether the keyboard belongs to this field. */
  focused = false;
  /** What was there when the input method began to compose a word. */
  private composedFrom?: Draft = undefined;
  /**
   * What the keyboard left when it took a space away just now. Of two spaces it makes a full stop: it takes the first
   * one back and goes on with ". ", and means no harm to the name or tag that had ended there.
   */
  private unspaced?: Draft & { at: number } = undefined;
  private past: Draft[] = [];
  private future: Draft[] = [];
  private typedUpTo = -1;

  constructor(
    readonly maxLength = Number.POSITIVE_INFINITY,
    /** What is a whole thing here. */
    private readonly kinds: readonly Token['kind'][] = allKinds,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get tokens(): Token[] {
    return findTokens(this.text, this.mentions, this.kinds);
  }

  /** The picked people whose mention is still in the text. */
  get mentioned(): Record<string, number> {
    return Object.fromEntries(
      this.pieces.flatMap((piece) =>
        piece.kind === 'mention' && piece.userId ? [[piece.text.slice(1), piece.userId]] : [],
      ),
    );
  }

  /** The user's own words. Nobody can choose the names of the people they mention. */
  get textWithoutMentions(): string {
    return this.pieces.map(({ kind, text }) => (kind === 'mention' ? ' ' : text)).join('');
  }

  private get pieces(): Piece[] {
    return parseRichText(this.text, { mentions: this.mentions });
  }

  get composing(): boolean {
    return this.composedFrom !== undefined;
  }

  get selectedText(): string {
    return this.text.slice(this.start, this.end);
  }

  /** Another text altogether: a draft that comes back, or an empty field after sending. */
  reset(text = '', mentions: Mentions = {}): void {
    this.mentions = mentions;
    this.composedFrom = undefined;
    this.past = [];
    this.future = [];
    this.show({ text, start: text.length, end: text.length });
  }

  /** At the caret, in place of what is selected. */
  insert(text: string): void {
    this.change({ from: this.start, to: this.end, insert: text });
  }

  append(text: string): void {
    this.change({ from: this.text.length, to: this.text.length, insert: text });
  }

  addMention({ nickname, userId }: { nickname: string; userId: number }): void {
    let name = nickname;
    // `mentions` needs different names for two people with the same nickname. Word joiners are invisible.
    while (Object.hasOwn(this.mentions, name) && this.mentions[name] !== userId) name += '\u2060';
    this.mentions = { ...this.mentions, [name]: userId };
    this.insert(`@${name} `);
  }

  /** What the backspace key does. */
  deleteBackward(): void {
    this.change(backspace(this));
  }

  select(start: number, end: number): void {
    this.start = start;
    this.end = end;
  }

  /** Calls the keyboard. */
  focus(): void {
    this.focused = true;
  }

  /** Sends the keyboard away; the caret keeps its place for what is inserted meanwhile. */
  blur(): void {
    this.focused = false;
  }

  undo(): void {
    this.travel(this.past, this.future);
  }

  redo(): void {
    this.travel(this.future, this.past);
  }

  /** The field has changed by itself, as fields do under a keyboard. */
  typed(text: string, caret: number): void {
    const left = { text, start: caret, end: caret };
    if (this.composing) this.show(left);
    else this.follow(changeBetween(this.text, text, caret), left);
  }

  startComposing(): void {
    const { text, start, end } = this;
    this.composedFrom = { text, start, end };
  }

  /** Only now is the word judged: nothing may touch it while the input method works on it. */
  endComposing(text: string, caret: number): void {
    if (this.composedFrom) this.show(this.composedFrom);
    this.composedFrom = undefined;
    this.write(changeBetween(this.text, text, caret));
  }

  /** Something follows the word before the input method has ended it, as a phone's Enter key does. */
  finishComposing(): void {
    if (this.composing) this.endComposing(this.text, this.end);
  }

  /** A change by the keyboard, and the field as it `left` that. */
  private follow(change: Change, left: Draft): void {
    const { unspaced } = this;
    this.unspaced = undefined;
    if (unspaced && change.from === change.to && MARK.test(change.insert) && isNow(unspaced.at)) {
      this.show(unspaced);
      this.insert(change.insert);
      return;
    }
    const takesSpace = change.insert === '' && this.text.slice(change.from, change.to) === ' ';
    if (takesSpace) this.unspaced = { ...left, at: performance.now() };
    this.write(change);
  }

  /** Over nothing selected, other letters are the keyboard's correction, which may lie within a tag. */
  private write(change: Change): void {
    const corrects = this.start === this.end && change.insert !== '';
    this.change(change, corrects ? [] : this.tokens);
  }

  /** Of these tokens none is cut: it goes as a whole. */
  private change(change: Change, tokens = this.tokens): void {
    const { text, start, end } = this;
    if (change.from === change.to && change.insert === '') {
      this.select(change.to, change.to);
      return;
    }
    // Letters typed in one go are undone in one go.
    const goesOn = /^\S$/u.test(change.insert) && change.from === this.typedUpTo && change.to === change.from;
    if (!goesOn) this.past.push({ text, start, end });
    this.future = [];
    const changed = applyChange(text, tokens, change, this.maxLength);
    this.show(changed);
    if (changed.isCut) showToast(t('textTooLong', { x: this.maxLength }));
    this.typedUpTo = change.insert === '' ? -1 : this.end;
  }

  private travel(from: Draft[], to: Draft[]): void {
    const draft = from.pop();
    if (!draft) return;
    to.push({ text: this.text, start: this.start, end: this.end });
    this.typedUpTo = -1;
    this.show(draft);
  }

  private show({ text, start, end }: Draft): void {
    this.text = text;
    this.start = start;
    this.end = end;
  }
}
