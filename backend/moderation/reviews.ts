/*
 * Keeps a queue of content that waits for a decision, and applies each decision to the user, post,
 * place, correction or report concerned. Entries come in through `submit` or `report` and leave
 * through `decide`, which passes them to the handler of their kind; `approveDue` takes the same
 * way once the waiting time is over. Approving a post or place also decides its pictures, so one
 * decision can lead to others. The handlers look up their target again, because it may have
 * changed or disappeared in the meantime.
 */
import { systemAccounts } from '@/api/client/systemAccounts';
import { PostStatus } from '@/api/schema/gen/feed/v1/feed_pb';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { ClubStatus } from '@/api/schema/gen/search/v1/search_pb';
import { FaceAuthStatus } from '@/api/schema/gen/user/v1/user_pb';
import { escapeMarkup } from '@/ui_kit/richtext/escapeMarkup';
import { SECOND } from '../clock';
import type { Language } from '../formatting';
import { announcePlace, announcePost, announceUser } from '../notices/announcements';
import type { WithNotices } from '../notices/notices';
import { isDeleted, isVerified } from '../people/userStatus';
import { isOpen, type Place } from '../places/places';
import { filesOf, isAvailable } from '../posts/posts';
import type { Collection } from '../storage/store';
import { withdrawPicture } from './withdrawPicture';

/** "face" is a photo that must match the avatar, and "correction" a change to another user's place. */
export const reviewKinds = ['picture', 'face', 'post', 'place', 'correction', 'report'] as const;
/**
 * Derived from the array, so the list at runtime and the type can't differ.
 */
export type ReviewKind = (typeof reviewKinds)[number];

interface Review {
  kind: ReviewKind;
  /**
   * Always text, because pictures are identified by their path and other kinds by a number, which
   * the handlers convert back.
   */
  id: string;
  at: number;
}

/**
 * Simulates the reviewers of uploaded pictures, posts, places and reports. They approve everything after a
 * while, unless a test or developer decides earlier through `/control`.
 */
export class Reviews {
  /** If this is undefined, everything waits for a decision through `/control`. */
  approveAfterMs: number | undefined = 15 * SECOND;
  private readonly waiting: Collection<Review>;
  /**
   * The `Record` type makes the compiler demand a handler for every kind, so a new kind can't be
   * forgotten here.
   */
  private readonly handlers: Record<ReviewKind, (id: string, approved: boolean) => void> = {
    picture: (path, approved) => this.decidePicture(path, approved),
    face: (userId, approved) => this.decideFace(Number(userId), approved),
    post: (postId, approved) => this.decidePost(Number(postId), approved),
    place: (placeId, approved) => this.decidePlace(Number(placeId), approved),
    correction: (id, approved) => this.decideCorrection(id, approved),
    report: (id, approved) => this.answerReport(Number(id), approved),
  };

  constructor(private readonly backend: WithNotices) {
    this.waiting = backend.store.collection('reviews');
  }

  /**
   * The key joins kind and id, such as “post 7”. Submitting the same thing again replaces its
   * entry and restarts the wait: with the default of 15 seconds, a picture submitted at 0 and
   * again at 10 seconds is due at 25.
   */
  submit(kind: ReviewKind, id: string | number): void {
    this.waiting.put(`${kind} ${id}`, { kind, id: String(id), at: this.backend.now() });
  }

  /** Stores a user's report. The user gets an answer after the review. */
  report(about: string, by: number, details: object): void {
    const id = this.backend.reports.add(about, by, details);
    // There is no id if the user has repeated a report within a day, so no second review starts.
    if (id) this.submit('report', id);
  }

  list(): Review[] {
    return [...this.waiting.values()];
  }

  /**
   * Also works for something that no longer waits, so an earlier decision can be reversed.
   */
  decide(kind: ReviewKind, id: string | number, approved: boolean): void {
    // The entry goes before the handler runs, so that a new submission made by the handler under
    // the same key would not be deleted.
    this.waiting.delete(`${kind} ${id}`);
    this.handlers[kind](String(id), approved);
  }

  approveDue(): void {
    const { approveAfterMs } = this;
    // Compared with `undefined` because 0 is a valid value, with which everything is due at once.
    if (approveAfterMs === undefined) return;
    // A review submitted at 100 seconds is due from 115 seconds on, with the default delay. The
    // list is complete before the loop starts, so decisions can remove entries meanwhile.
    const due = this.list().filter((review) => review.at + approveAfterMs <= this.backend.now());
    for (const { kind, id } of due) this.decide(kind, id, true);
  }

  private decidePicture(path: string, approved: boolean): void {
    const { media, users, messenger } = this.backend;
    const object = media.objects.get(path);
    if (!object) return;
    // The state is recorded even if the owner no longer exists. Only the effects on the profile
    // need an owner.
    media.objects.patch(path, { review: approved ? 'approved' : 'refused' });
    const owner = users.get(object.owner);
    if (!owner) return;
    // Determined before a rejected picture is withdrawn, which can change the avatar. The command
    // at the end must be sent in that case too.
    const isAvatar = owner.profile.avatar === path;
    if (approved) {
      // Users near the owner should hear about a newcomer once, so an owner who already has an
      // approved avatar isn't announced again.
      const isFirstAvatar = isAvatar && !owner.approvedAvatar;
      if (isFirstAvatar) announceUser(this.backend, owner);
    } else {
      withdrawPicture(this, this.backend, owner, path);
    }
    if (isAvatar) messenger.command(owner.id, CmdType.Avatar);
  }

  private decideFace(userId: number, approved: boolean): void {
    const { FaceAuthStatus_Success: success, FaceAuthStatus_Failed: failed } = FaceAuthStatus;
    if (isDeleted(this.backend.users.getExisting(userId))) return;
    // The check below uses the updated user and not just `approved`. If the avatar was replaced
    // during the face check, an approval doesn't verify the user, and neither the command nor the
    // failure notice is sent.
    const user = this.backend.users.patch(userId, { faceStatus: approved ? success : failed });
    if (isVerified(user)) this.backend.messenger.command(userId, CmdType.FaceSuccess);
    else if (!approved)
      this.notify(userId, {
        zh: '人脸认证未通过：请确认头像是你本人，并在光线充足处重试。',
        en: 'Face verification failed. Make sure your avatar shows your face, and try again in good light.',
      });
  }

  private decidePost(postId: number, approved: boolean): void {
    const { posts } = this.backend;
    const post = posts.all.get(postId);
    if (!post || !isAvailable(post)) return;
    // Must be read before the status changes. Approving a post that isn't new doesn't announce it
    // again.
    const isNew = post.status === PostStatus.INIT;
    if (approved) {
      const published = posts.all.patch(postId, { status: PostStatus.NORMAL });
      if (isNew) announcePost(this.backend, published);
      this.approvePictures(filesOf(post));
    } else {
      posts.all.patch(postId, { status: PostStatus.SENSITIVE });
      this.notify(post.author, {
        zh: '你的动态未通过审核，目前仅自己可见。',
        en: 'Your post wasn’t approved. Only you can see it.',
      });
    }
  }

  private decidePlace(placeId: number, approved: boolean): void {
    const { places } = this.backend;
    const place = places.get(placeId);
    if (!place) return;
    // Tells a change to a place on the map from a new place, and must be read before the update.
    const wasOpen = isOpen(place);
    if (approved) {
      // The order matters: the pending changes are spread first, then cleared, and the status is
      // set last. A place “Harbour” with the pending name “Pier” becomes “Pier” with nothing
      // pending.
      const changes = { ...place.changes, changes: undefined, status: ClubStatus.NORMAL };
      const published = places.all.patch(placeId, changes);
      this.approvePictures([published.logo, published.cover]);
      if (!wasOpen) announcePlace(this.backend, published);
    } else {
      // If a change is rejected, the old version of the place stays on the map.
      const status = wasOpen ? ClubStatus.NORMAL : ClubStatus.OFFLINE;
      // The pending changes are dropped in both cases, so a later approval can't apply them.
      places.all.patch(placeId, { changes: undefined, status });
    }
    // Needs the place as it was before the update. Otherwise an approved new place would look open
    // already, and its owner would read about a change.
    this.notify(place.owner, placeReviewNotice(place, approved));
  }

  private answerReport(id: number, approved: boolean): void {
    const report = this.backend.reports.get(id);
    if (!report) return;
    // Only the reporter gets an answer, whatever the result. Here “approved” means that the report
    // was justified.
    this.notify(report.by, {
      zh: `我们已查看你的举报，${approved ? '并会按社区规范处理' : '未发现违规内容'}。感谢你一起守护社区！`,
      en: `We’ve reviewed your report and ${approved ? 'will take action under our community rules' : 'found no violation'}. Thank you for helping to keep Quon safe!`,
    });
  }

  private decideCorrection(id: string, approved: boolean): void {
    const { places } = this.backend;
    const correction = places.corrections.get(id);
    // Removed whatever the decision is, so deciding the same correction twice has no further
    // effect.
    places.corrections.delete(id);
    const place = correction && places.get(correction.clubId);
    if (!place) return;
    const { by, changes } = correction;
    if (approved) {
      places.all.patch(place.id, changes);
      this.approvePictures([changes.logo, changes.cover]);
    }
    const name = escapeMarkup(place.name);
    this.notify(by, {
      zh: `你对地点“${name}”的修改${approved ? '已通过审核，谢谢！' : '未通过审核。'}`,
      en: `Your changes to “${name}” ${approved ? 'are on the map now. Thank you!' : 'weren’t approved.'}`,
    });
  }

  /**
   * Approves the pictures of an approved post or place. The pictures of a rejected post or place keep their
   * state, because the user may also use them elsewhere.
   */
  private approvePictures(paths: (string | undefined)[]): void {
    // Goes through `decide`, so that a waiting review of the picture is removed and an avatar gets
    // its usual effects. Places may lack a logo or cover, so empty entries are skipped.
    for (const path of paths) if (path) this.decide('picture', path, true);
  }

  /** Sends the result of a review to the user whom it concerns. */
  notify(userId: number, texts: Record<Language, string>): void {
    this.backend.messenger.sendSystemMessage(systemAccounts.reviews, userId, texts);
  }
}

/**
 * The message to a place's owner after a review. If the place was already on the map, the review was about a
 * change.
 */
export function placeReviewNotice(place: Place, approved: boolean): Record<Language, string> {
  const { id } = place;
  // Users choose this name, and the texts can contain markup, so a name with tag characters must
  // not be read as a tag.
  const name = escapeMarkup(place.name);
  // Just the opening tag. The texts that use it add the words to tap and the closing tag.
  const link = `<uri=quonapp://club/create?id=${id}>`;
  // Expects the place in its state before the decision.
  if (isOpen(place)) {
    return approved
      ? { zh: `你对地点“${name}”的修改已通过审核。`, en: `Your changes to “${name}” are on the map now.` }
      : {
          zh: `你对地点“${name}”的修改未通过审核，${link}点击修改</uri>`,
          en: `Your changes to “${name}” weren’t approved. ${link}Edit them</uri>`,
        };
  }
  return approved
    ? { zh: `你创建的地点“${name}”已通过审核。`, en: `Your place “${name}” is on the map now.` }
    : {
        zh: `你创建的地点“${name}”未通过审核，${link}点击修改</uri>`,
        en: `Your place “${name}” wasn’t approved. ${link}Edit it</uri>`,
      };
}
