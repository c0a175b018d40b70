import { ConnectError } from '@connectrpc/connect';
import { Backoff } from '@/api/client/untilReachable';
import { ofSession } from '../session/Session';
import { type Note, noteAt } from '../stores/Note';
import { type Answered, AnsweredChoices, OUTDATED } from './AnsweredChoices';
import { KEPT, nextTimestamp } from './logicalClock';
import { type ChoiceName, laneOf, mutations, type Subject, type Value } from './mutations';
import { chosenElsewhere } from './otherPhones';
import { protects } from './protects';

interface Choice {
  readonly name: ChoiceName;
  readonly subject: unknown;
  readonly value: unknown;
  /** In ms since 1970. */
  readonly chosen: number;
  /** What the server said last, and what shows again when it refuses. */
  before: unknown;
  /** All that it may have heard without an answer coming back. */
  told?: readonly unknown[];
  /** The user may still change his mind. */
  timer?: ReturnType<typeof setTimeout>;
}

type Show = (subject: unknown, value: unknown, isRefused?: boolean) => void;

/** Debounces choices: so long the user must leave a control alone before his is told. */
export const COMMIT_DELAY = 2000;

/** In ms. */
const WRITE_DELAY = 100;

/** Newer than what an earlier run kept of the server's answers, older than any answer to this one. */
const LAST_RUN = KEPT + 0.5;

type Open = [
  name: ChoiceName,
  subject: unknown,
  value: unknown,
  before: unknown,
  chosen?: number,
  told?: readonly unknown[],
];

const emptyNote = { kept: [], keep() {} };

/**
 * Optimistic updates: what the user has chosen and the server must still hear. There is one choice for each subject, the
 * latest. It is written down before it shows, and told until the server answers, also in a later run of the app.
 */
export class Choices {
  private readonly open = new Map<string, Choice>();
  /** By subject: whoever was followed and then blocked must not end up followed. */
  private readonly telling = new Map<unknown, Promise<void>>();
  /** What held last, and since when. While the server hasn't answered, nothing it says is newer. */
  private readonly held = new Map<string, { value: unknown; since: number }>();
  private readonly answered: AnsweredChoices;
  private readonly followers = new Map<ChoiceName, Set<Show>>();
  private writing?: ReturnType<typeof setTimeout>;
  private readonly backoff = new Backoff();

  constructor(
    private readonly openNote: Note<Open[]> = emptyNote,
    answeredNote: Note<Answered[]> = emptyNote,
    private readonly reportError: (error: unknown) => void = () => {},
    private readonly signal = new AbortController().signal,
  ) {
    this.answered = new AnsweredChoices(answeredNote);
    for (const [name, subject, value] of this.answered.all)
      this.held.set(keyOf(name, subject), { value, since: LAST_RUN });
    for (const [name, subject, value, before, chosen = Date.now(), told] of openNote.kept) {
      // An older app doesn't know what a newer one wrote. What was undefined is null by now.
      if (Object.hasOwn(mutations, name))
        this.put({ name, subject, value, before: before ?? undefined, chosen, told: told ?? [value] });
    }
  }

  /**
   * The user has chosen. `before` is what he saw until then; with a delay, a burst of taps costs one call, and none
   * when it ends where it began, unless it protects him: then it goes out at once. False when the server refuses: the
   * user has been told why, and sees what was before.
   */
  async choose<Name extends ChoiceName>(
    name: Name,
    subject: Subject<Name>,
    value: Value<Name>,
    before: Value<Name> | undefined,
    delay = 0,
  ): Promise<boolean> {
    const key = keyOf(name, subject);
    const last = this.open.get(key);
    clearTimeout(last?.timer);
    const made = { name, subject, value, chosen: Date.now(), timer: undefined };
    const choice: Choice = { ...last, ...made, before: last ? beforeBoth(last.before, before) : before };
    const waits = delay > 0 && !protects(name, value, subject);
    if (waits) choice.timer = setTimeout(() => void this.tell(key), delay);
    this.put(choice);
    this.save(choice);
    this.show(choice, value);
    if (!waits) await this.tell(key);
    return this.held.get(key)?.value === value;
  }

  /** What holds when a reply says this: the user may have chosen otherwise since it was asked for. */
  latest<Name extends ChoiceName, Told>(name: Name, subject: Subject<Name>, told: Told, asked: number) {
    const held = this.held.get(keyOf(name, subject));
    return held && held.since > asked ? (held.value as Value<Name>) : told;
  }

  /** What was chosen as long as the server hasn't answered. */
  unheard<Name extends ChoiceName>(name: Name, subject: Subject<Name>): Value<Name> | undefined {
    return this.open.get(keyOf(name, subject))?.value as Value<Name> | undefined;
  }

  /** Shows each choice as it is made, what was before when the server refuses, and now what an earlier run left. */
  follow<Name extends ChoiceName>(
    name: Name,
    show: (subject: Subject<Name>, value: Value<Name>, isRefused?: boolean) => void,
  ): () => void {
    const followers = this.followers.get(name) ?? new Set();
    this.followers.set(name, followers.add(show as Show));
    for (const choice of this.open.values()) {
      if (choice.name === name) (show as Show)(choice.subject, choice.value);
    }
    return () => followers.delete(show as Show);
  }

  /** Runs whenever the server has taken or refused such a choice: only then it tells what follows from it. */
  afterAnswer<Name extends ChoiceName>(
    name: Name,
    act: (subject: Subject<Name>, value: Value<Name>) => unknown,
  ): () => void {
    return this.follow(name, (subject, value) => {
      if (!this.open.has(keyOf(name, subject))) act(subject, value);
    });
  }

  /** Tells at once what is open, of some kinds or all. Done when the server has answered, or can't be reached. */
  async flush(...kinds: ChoiceName[]): Promise<void> {
    const choices = [...this.open].filter(([, { name }]) => kinds.length === 0 || kinds.includes(name));
    await Promise.all(choices.map(([key]) => this.tell(key)));
  }

  /** What can't be told any more, and what closing pages still choose, waits for the account to return. */
  end(): Promise<void> {
    return this.flush();
  }

  private tell(key: string): Promise<void> {
    const choice = this.open.get(key);
    if (!choice || this.signal.aborted) return Promise.resolve();
    clearTimeout(choice.timer);
    choice.timer = undefined;
    const tell = () => this.tellLatest(key);
    const lane = laneOf(choice.name, choice.subject);
    const telling = (this.telling.get(lane) ?? Promise.resolve()).then(tell, tell);
    this.telling.set(lane, telling);
    return telling;
  }

  private async tellLatest(key: string): Promise<void> {
    for (let choice = this.open.get(key); choice && !choice.timer; choice = this.open.get(key)) {
      const isAccepted = await this.ask(choice);
      if (isAccepted === undefined) return this.tryAgain();
      this.backoff.reset();
      const latest = this.open.get(key)!;
      latest.told = undefined;
      if (isAccepted) latest.before = choice.value;
      if (latest !== choice) continue;
      this.open.delete(key);
      this.save(choice);
      // Who has left leaves no trace.
      if (isAccepted && !this.signal.aborted) this.answered.add(answeredOf(choice));
      this.show(choice, choice.before);
    }
  }

  /** Undefined when nobody knows whether the server has heard it. */
  private async ask(choice: Choice): Promise<boolean | undefined> {
    const { name, subject, value, before, chosen, told } = choice;
    const doubt = told && { before, told };
    if (value === before && !doubt) return true;
    if (Date.now() - chosen > OUTDATED && !protects(name, value, subject)) return false;
    try {
      const now = doubt && (await chosenElsewhere(choice, doubt));
      // The user may have chosen anew meanwhile.
      const latest = this.open.get(keyOf(name, subject))!;
      if (now !== undefined) {
        latest.before = now;
        return false;
      }
      latest.told = [...new Set(told).add(value)];
      return await mutations[name](subject as never, value as never, doubt);
    } catch (error) {
      if (error instanceof ConnectError) return undefined;
      this.reportError(error);
      return false;
    }
  }

  private tryAgain(): void {
    if (!this.signal.aborted) void this.backoff.retry(() => this.flush());
  }

  private put(choice: Choice): void {
    const key = keyOf(choice.name, choice.subject);
    // The latest goes out last.
    this.open.delete(key);
    this.open.set(key, choice);
    this.held.set(key, { value: choice.value, since: Number.POSITIVE_INFINITY });
  }

  private show({ name, subject, value: chosen }: Choice, value: unknown): void {
    const key = keyOf(name, subject);
    if (!this.open.has(key)) this.held.set(key, { value, since: nextTimestamp() });
    for (const show of this.followers.get(name) ?? []) show(subject, value, value !== chosen);
  }

  /** A thousand chats may be read at once: those after the first are written down together, a moment later. */
  private save({ name }: Choice): void {
    if (name === 'read' && this.writing) return;
    this.write();
    if (name === 'read') this.writing = setTimeout(() => this.write(), WRITE_DELAY);
  }

  private write(): void {
    clearTimeout(this.writing);
    this.writing = undefined;
    this.openNote.keep([...this.open.values()].map(entryOf));
  }
}

/** The later of two choices may say more, as of a profile. */
const beforeBoth = (earlier: unknown, later: unknown): unknown =>
  typeof earlier === 'object' ? { ...(later as object), ...earlier } : earlier;

const entryOf = ({ name, subject, value, before, chosen, told }: Choice): Open => {
  return [name, subject, value, before, chosen, told];
};

const answeredOf = ({ name, subject, value, chosen }: Choice): Answered => [name, subject, value, chosen];

const keyOf = (name: string, subject: unknown) => `${name} ${subject}`;

export const choicesOf = ofSession((services, signal) => {
  const { currentUser, reportError } = services;
  return new Choices(
    noteAt(services, currentUser.begunKey('choices'), []),
    noteAt(services, currentUser.userKey('_answered_choices'), []),
    reportError,
    signal,
  );
});
