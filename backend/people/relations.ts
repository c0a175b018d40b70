import type { Clock } from '../clock';
import type { Collection, Index, Store } from '../storage/store';

interface Link {
  from: number;
  to: number;
  at: number;
}

/** Who follows whom, who blocks whom, who may see whose private album, and what people call each other. */
export class Relations {
  readonly follows: Links;
  readonly blocks: Links;
  /** from = the owner, to = who may see the album. */
  readonly albumGrants: Links;
  private readonly remarks: Collection<{ text: string }>;

  constructor(store: Store, now: Clock) {
    this.follows = new Links(store, 'follows', now);
    this.blocks = new Links(store, 'blocks', now);
    this.albumGrants = new Links(store, 'albumGrants', now);
    this.remarks = store.collection('remarks');
  }

  /** Whether either of the two blocks the other: they then see nothing of each other. */
  eitherBlocks(a: number, b: number): boolean {
    return this.blocks.has(a, b) || this.blocks.has(b, a);
  }

  /** The name that one user gave another; empty without one. */
  remark(by: number, about: number): string {
    return this.remarks.get(`${by}>${about}`)?.text ?? '';
  }

  setRemark(by: number, about: number, text: string): void {
    if (text) this.remarks.put(`${by}>${about}`, { text });
    else this.remarks.delete(`${by}>${about}`);
  }
}

export class Links {
  private readonly links: Collection<Link>;
  private readonly byFrom: Index<Link>;
  private readonly byTo: Index<Link>;

  constructor(
    store: Store,
    name: string,
    private readonly now: Clock,
  ) {
    this.links = store.collection(name);
    this.byFrom = this.links.indexBy((link) => link.from);
    this.byTo = this.links.indexBy((link) => link.to);
  }

  has(from: number, to: number): boolean {
    return this.links.has(`${from}>${to}`);
  }

  /** Gives false when the link was there already: its time then stays as it was. */
  add(from: number, to: number, at = this.now()): boolean {
    if (this.has(from, to)) return false;
    this.links.put(`${from}>${to}`, { from, to, at });
    return true;
  }

  remove(from: number, to: number): boolean {
    return this.links.delete(`${from}>${to}`);
  }

  /** Links that start at a user, newest first. */
  from(userId: number): Link[] {
    return this.byFrom.of(userId).sort((a, b) => b.at - a.at);
  }

  /** Links that end at a user, newest first. */
  to(userId: number): Link[] {
    return this.byTo.of(userId).sort((a, b) => b.at - a.at);
  }

  countFrom(userId: number): number {
    return this.byFrom.count(userId);
  }

  countTo(userId: number): number {
    return this.byTo.count(userId);
  }
}
