import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { FaceAuthStatus } from '@/api/schema/gen/user/v1/user_pb';
import type { Backend } from './backend';
import { second } from './clock';
import type { Collection } from './store';

/** What the reviewers decide about: uploaded pictures, faces (whether it is the same person), posts, places. */
export type ReviewKind = 'picture' | 'face' | 'post' | 'place';

interface Review {
  kind: ReviewKind;
  id: string;
  at: number;
}

/** A reviewer with a kind heart: approves everything after a while, unless somebody decides before. */
export class Reviews {
  /** Milliseconds that things wait; undefined leaves every decision to people. */
  approveAfter: number | undefined = 15 * second;
  private readonly waiting: Collection<Review>;
  private readonly decisions = new Map<ReviewKind, (id: string, approved: boolean) => void>();

  constructor(private readonly backend: Backend) {
    this.waiting = backend.store.collection('reviews');
    this.onDecision('picture', (path, approved) => this.decidePicture(path, approved));
    this.onDecision('face', (userId, approved) => this.decideFace(Number(userId), approved));
  }

  /** Says what follows from a decision about this kind of thing. */
  onDecision(kind: ReviewKind, act: (id: string, approved: boolean) => void): void {
    this.decisions.set(kind, act);
  }

  submit(kind: ReviewKind, id: string | number): void {
    this.waiting.put(`${kind} ${id}`, { kind, id: String(id), at: this.backend.now() });
  }

  list(): Review[] {
    return [...this.waiting.values()];
  }

  decide(kind: ReviewKind, id: string | number, approved: boolean): void {
    this.waiting.delete(`${kind} ${id}`);
    this.decisions.get(kind)?.(String(id), approved);
  }

  /** Approves what has waited long enough. */
  work(): void {
    const { approveAfter } = this;
    if (approveAfter === undefined) return;
    const due = this.list().filter((review) => review.at + approveAfter <= this.backend.now());
    for (const { kind, id } of due) this.decide(kind, id, true);
  }

  private decidePicture(path: string, approved: boolean): void {
    const { media, users, messenger } = this.backend;
    const object = media.objects.get(path);
    if (!object) return;
    media.objects.patch(path, { review: approved ? 'approved' : 'refused' });
    if (users.get(object.owner)?.profile.avatar === path) messenger.command(object.owner, CmdType.Avatar);
  }

  private decideFace(userId: number, approved: boolean): void {
    const { FaceAuthStatus_Success: success, FaceAuthStatus_Failed: failed } = FaceAuthStatus;
    this.backend.users.patch(userId, { faceStatus: approved ? success : failed });
    if (approved) this.backend.messenger.command(userId, CmdType.FaceSuccess);
  }
}
