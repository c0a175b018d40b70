import { makeAutoObservable } from 'mobx';
import { t } from '@/app/texts/texts';
import { showToast } from '../feedback/overlay';
import { applyChange, backspace, type Change, changeBetween, type Snapshot } from './editText';
import { FullStopShortcut } from './FullStopShortcut';
import { ALL_TOKEN_KINDS, findTokens, type Token } from './findTokens';
import { type Mentions, type Piece, parseRichText } from './parseRichText';
import { UndoHistory } from './UndoHistory';
import { WORD_JOINER } from './wordJoiner';

/**
 * The text and selection of a `RichInput`. The page's controller owns this state, and stores or sends the
 * text.
 *
 * The text can contain tokens: mentions, topics and stickers. Deleting a part of a token deletes the whole
 * token.
 */
export class RichInputState {
  private content: Snapshot = { text: '', start: 0, end: 0 };
  /**
   * Maps the names of mentioned people to their user ids. Contains only people whom the user has picked from
   * the list.
   */
  mentions: Mentions = {};
  isFocused = false;
  /** The state before the input method started to compose the current word. */
  private beforeComposition?: Snapshot = undefined;
  private readonly fullStopShortcut = new FullStopShortcut();
  private history = new UndoHistory();

  constructor(
    readonly maxLength = Number.POSITIVE_INFINITY,
    private readonly tokenKinds: readonly Token['kind'][] = ALL_TOKEN_KINDS,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get text(): string {
    return this.content.text;
  }

  /** The start of the selection, as an offset in `text`. */
  get start(): number {
    return this.content.start;
  }

  get end(): number {
    return this.content.end;
  }

  get tokens(): Token[] {
    return findTokens(this.text, this.mentions, this.tokenKinds);
  }

  /** Like `mentions`, but only with the people who are still mentioned in the text. */
  get remainingMentions(): Record<string, number> {
    return Object.fromEntries(
      this.pieces.flatMap((piece) =>
        piece.kind === 'mention' && piece.userId ? [[piece.text.slice(1), piece.userId]] : [],
      ),
    );
  }

  /**
   * The text to check for blocked words. Mentions are left out, because the user can't change other people's
   * names.
   */
  get textWithoutMentions(): string {
    return this.pieces.map(({ kind, text }) => (kind === 'mention' ? ' ' : text)).join('');
  }

  private get pieces(): Piece[] {
    return parseRichText(this.text, { mentions: this.mentions });
  }

  /** Whether an input method is composing a word, for example Chinese characters from Latin letters. */
  get isComposing(): boolean {
    return this.beforeComposition !== undefined;
  }

  get selectedText(): string {
    return this.text.slice(this.start, this.end);
  }

  /** Replaces the text, for example with a stored draft, and clears the undo history. */
  reset(text = '', mentions: Mentions = {}): void {
    this.mentions = mentions;
    this.beforeComposition = undefined;
    this.history = new UndoHistory();
    this.content = { text, start: text.length, end: text.length };
  }

  /** Inserts text at the caret, or replaces the selection. */
  insert(text: string): void {
    this.edit({ from: this.start, to: this.end, insert: text });
  }

  append(text: string): void {
    this.edit({ from: this.text.length, to: this.text.length, insert: text });
  }

  addMention({ nickname, userId }: { nickname: string; userId: number }): void {
    let name = nickname;
    // Two people can have the same nickname. An invisible character makes the names in `mentions` unique.
    while (Object.hasOwn(this.mentions, name) && this.mentions[name] !== userId) name += WORD_JOINER;
    this.mentions = { ...this.mentions, [name]: userId };
    this.insert(`@${name} `);
  }

  deleteBackward(): void {
    this.edit(backspace(this.content));
  }

  select(start: number, end: number): void {
    this.content = { text: this.text, start, end };
  }

  /** Also opens the phone's keyboard. */
  focus(): void {
    this.isFocused = true;
  }

  /**
   * Also closes the phone's keyboard. Keeps the caret position, so that stickers can still be inserted there.
   */
  blur(): void {
    this.isFocused = false;
  }

  undo(): void {
    this.content = this.history.undo(this.content) ?? this.content;
  }

  redo(): void {
    this.content = this.history.redo(this.content) ?? this.content;
  }

  /** Applies a change that the keyboard has made in the editable element. */
  applyInput(text: string, caret: number): void {
    const result = { text, start: caret, end: caret };
    if (this.isComposing) {
      this.content = result;
      return;
    }
    const change = changeBetween(this.text, text, caret);
    const withoutSpace = this.fullStopShortcut.onChange(this.text, change, result);
    if (withoutSpace) {
      // Deleting the space has also deleted the mention or topic before the space, so bring it back.
      this.content = withoutSpace;
      this.insert(change.insert);
    } else this.editByKeyboard(change);
  }

  startComposing(): void {
    this.beforeComposition = this.content;
  }

  /**
   * Applies the composed word as one change. The app doesn't change the text before the composition ends,
   * because a change would cancel the composition.
   *
   * Without arguments, accepts the word as it is, for example when the user taps "Send" in the middle of a word.
   */
  endComposing(text = this.text, caret = this.end): void {
    if (!this.beforeComposition) return;
    this.content = this.beforeComposition;
    this.beforeComposition = undefined;
    this.editByKeyboard(changeBetween(this.text, text, caret));
  }

  private editByKeyboard(change: Change): void {
    // Autocorrection replaces text that isn't selected. It may change a part of a token without deleting the
    // whole token.
    const isCorrection = this.start === this.end && change.insert !== '';
    this.edit(change, isCorrection ? [] : this.tokens);
  }

  /**
   * Applies a change that can be undone. If the change deletes a part of a token, the whole token is deleted.
   */
  private edit(change: Change, tokens = this.tokens): void {
    const isEmptyChange = change.from === change.to && change.insert === '';
    if (isEmptyChange) {
      this.select(change.to, change.to);
      return;
    }
    const { isTruncated, ...result } = applyChange(this.text, tokens, change, this.maxLength);
    this.history.record(change, this.content, result);
    this.content = result;
    if (isTruncated) showToast(t('textTooLong', { x: this.maxLength }));
  }
}
