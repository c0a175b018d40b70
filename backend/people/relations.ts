import type { Clock } from '../clock';
import type { Collection, Index, Store } from '../storage/store';

interface Link {
  from: number;
  to: number;
  at: number;
}

/** Who follows or blocks whom, who may see whose private album, and which aliases users give each other. */
export class Relations {
  readonly follows: Links;
  readonly blocks: Links;
  /** Links from the owner of a private album to the users who may see it. */
  readonly albumGrants: Links;
  private readonly remarks: Collection<{ text: string }>;

  constructor(store: Store, now: Clock) {
    this.follows = new Links(store, 'follows', now);
    this.blocks = new Links(store, 'blocks', now);
    this.albumGrants = new Links(store, 'albumGrants', now);
    this.remarks = store.collection('remarks');
  }

  eitherBlocks(a: number, b: number): boolean {
    return this.blocks.has(a, b) || this.blocks.has(b, a);
  }

  /** The alias that one user has given another, or an empty string. The API calls an alias a remark. */
  remark(by: number, about: number): string {
    return this.remarks.get(`${by}>${about}`)?.text ?? '';
  }

  setRemark(by: number, about: number, text: string): void {
    if (text) this.remarks.put(`${by}>${about}`, { text });
    else this.remarks.delete(`${by}>${about}`);
  }
}

/** Links from users to other users or to posts, with the time of their creation. */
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

  /** Adds a link. Returns false and changes nothing if the link already exists. */
  add(from: number, to: number, at = this.now()): boolean {
    if (this.has(from, to)) return false;
    this.links.put(`${from}>${to}`, { from, to, at });
    return true;
  }

  remove(from: number, to: number): boolean {
    return this.links.delete(`${from}>${to}`);
  }

  /** The links from a user, newest first. */
  from(userId: number): Link[] {
    return this.byFrom.of(userId).sort((a, b) => b.at - a.at);
  }

  /** The links to a user or post, newest first. */
  to(id: number): Link[] {
    return this.byTo.of(id).sort((a, b) => b.at - a.at);
  }

  countFrom(userId: number): number {
    return this.byFrom.count(userId);
  }

  countTo(id: number): number {
    return this.byTo.count(id);
  }
}
