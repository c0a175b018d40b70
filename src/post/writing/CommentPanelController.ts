/*
 * Connects the comment field on a post's page with the draft, the ban check and the comment list.
 * `open` decides the reply target before it shows the panel. `send` checks the text, lets the
 * draft publish itself, and puts the result into the list without waiting for a reload. The panel
 * and `ReplyTargetChoice` share one draft, so the calls `onPanelOpened`, `onSend` and
 * `onPanelClosed` must follow what the panel does. The disposers from `ready` must run in the
 * order in which they are returned.
 */
import { makeAutoObservable, runInAction } from 'mobx';
import { makeCommentInfo, makeCommentSubInfo } from '@/api/client/feedRecords';
import type { BanInfoItem } from '@/api/schema/gen/user/v1/user_pb';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { submissionsOf } from '@/app/sync/Submissions';
import { findBlockedWord } from '@/app/texts/blockedPostWords';
import { t } from '@/app/texts/texts';
import type { PostStore } from '@/feed/store/PostStore';
import { type CommentRestriction, findCommentRestriction } from '@/feed/store/permissions';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { cropImageForUpload } from '@/media/cropImageForUpload';
import { pickImages } from '@/media/pickImages';
import { insertPickedMention, pickMentionOnAtSign } from '@/people/picker/insertPickedMention';
import { showBanNotice } from '@/ui_kit/dialogs/showBanNotice';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import type { Comment } from '../comments/Comment';
import type { PostComments } from '../comments/PostComments';
import { CommentDraft, type PublishedComment } from './CommentDraft';
import { ReplyTargetChoice } from './ReplyTargetChoice';

const MAX_IMAGE_SIZE = { width: 750, height: 750 };

/** The panel for writing comments and replies on the page of a post. */
export class CommentPanelController {
  readonly draft: CommentDraft;
  isOpen = false;
  private readonly replyTargetChoice: ReplyTargetChoice;
  /**
   * The last ban that `loadBan` received. Until the first answer arrives, `restriction` judges by
   * the post alone.
   */
  private ban?: BanInfoItem = undefined;
  private readonly posts: PostStore;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Services,
    private readonly comments: PostComments,
  ) {
    this.posts = postStoreOf(services);
    // The key depends on the current user and the post, so a draft doesn't turn up under another
    // post.
    const key = services.currentUser.unsentKey('comment_draft', comments.postId);
    this.draft = new CommentDraft(services, key);
    this.replyTargetChoice = new ReplyTargetChoice(this.draft);
    this.action = new BlockingAction(services.reportError);
    // `autoBind` lets `ready` return `this.hide` as a plain function. With `deep: false`, MobX
    // observes the replacement of `ban`, but not changes inside it.
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Why the user can't comment on the post. Undefined if they can. */
  get restriction(): CommentRestriction | undefined {
    // The ban comes first because it applies even while the post isn't loaded. Without a loaded
    // post, no other restriction is reported.
    if (this.ban?.isBan) return 'commentsBanned';
    const post = this.posts.post(this.comments.postId);
    return post && findCommentRestriction(post, this.posts.people.get(post.authorId));
  }

  /** The name of the author to whom the user replies. */
  get recipientName(): string {
    // A target that was restored with nothing but its id has no author, so the name is then empty.
    const { authorId = 0 } = this.posts.post(this.comments.postId) ?? {};
    const { replyTo } = this.draft;
    const recipient = replyTo ? replyTo.author : this.posts.people.get(authorId);
    const isSelf = recipient?.userId === this.services.currentUser.userId;
    return isSelf ? t('me') : (recipient?.nickname ?? '');
  }

  get canAddImage(): boolean {
    return this.services.currentUser.isVip;
  }

  ready(): Disposer[] {
    // Not awaited, because the caller needs the disposers at once. `restriction` updates when the
    // answer arrives.
    void this.loadBan();
    const { draft } = this;
    return [
      // Hide the panel first, because this can change to which comment the draft replies. The draft saves such
      // changes only until its own disposers run.
      this.hide,
      ...draft.ready(),
      pickMentionOnAtSign(draft.input),
      this.replyTargetChoice.ready(),
    ];
  }

  /** Opens the panel to reply to a comment or to the post. */
  async open(comment?: Comment): Promise<void> {
    // The ban is requested again, because it may have changed since the page opened. This also
    // updates `ban` before `restriction` is read.
    if ((await this.notifyIfBanned()) || this.restriction) return;
    // Observers see the new target and the open panel together, never the open panel with the old
    // target.
    runInAction(() => {
      this.replyTargetChoice.onPanelOpened(comment);
      this.isOpen = true;
    });
    this.draft.input.focus();
  }

  hide(): void {
    // Without this check, a second call could reset the reply target to the one from an earlier
    // opening.
    if (!this.isOpen) return;
    this.isOpen = false;
    this.replyTargetChoice.onPanelClosed();
  }

  pickMention(): Promise<void> {
    return insertPickedMention(this.draft.input);
  }

  async pickImage(): Promise<void> {
    const { draft, services } = this;
    // Declining keeps the current image. If no picture is picked, the image also stays, but the
    // field gets the focus again.
    if (draft.image && !(await showConfirmDialog({ title: t('replaceImageQuestion') }))) return;
    const [picture] = await pickImages(services, { max: 1 });
    const image =
      picture && (await cropImageForUpload({ picture, maxSize: MAX_IMAGE_SIZE, isAspectRatioFree: true }));
    if (image) draft.attachImage(image);
    draft.input.focus();
  }

  async send(): Promise<void> {
    // Must come before the draft is sent. Sending empties the draft, which would otherwise count
    // as discarding the text and clear the reply target.
    this.replyTargetChoice.onSend();
    if (this.draft.isEmpty || (await this.notifyIfBanned())) return;
    const word = findBlockedWord(this.draft.input.textWithoutMentions);
    if (word) {
      await showTipDialog(t('sensitiveWord', { x: word }));
      return this.draft.input.focus();
    }
    await this.action.run(() => this.submitComment());
  }

  private async submitComment(): Promise<void> {
    const { comments, draft } = this;
    // The draft returns what it sent, because its field may already contain the next comment by
    // now.
    const published = await draft.send(comments.postId);
    if (!published) {
      // Reloads the post, because it may have been deleted.
      void this.posts.loadDetail(comments.postId, { silent: true });
      return;
    }
    this.addToList(published);
    // The panel stays open if the user began another comment during the request.
    if (draft.isEmpty) this.hide();
    // Refreshes the list if an earlier comment is still unconfirmed, because the server may have published
    // that comment as well.
    if (submissionsOf(this.services).hasPending) void comments.list.refetchLoaded();
  }

  private addToList({ commentId, replyTo, ...written }: PublishedComment): void {
    const { comments, self } = this;
    const shown = { ...written, releaseTime: t('justNow') };
    if (!replyTo) {
      comments.add(makeCommentInfo({ ...shown, commentId, author: self }));
      return;
    }
    // `subCommentId` identifies the new reply, and `replyId` what it answers. If reply 31 answers
    // comment 12, they are 31 and 12.
    const reply = makeCommentSubInfo({
      ...shown,
      subCommentId: commentId,
      replyId: replyTo.id,
      user: self,
      replyUser: replyTo.author,
    });
    comments.addReply(replyTo, reply);
  }

  private get self() {
    const { profile } = this.services.currentUser;
    const { userId, avatar, nickname, vipLevel, isVerified: verified, showVip } = profile;
    return { userId, avatar, nickname, vipLevel, verified, showVip };
  }

  /** If the user is banned, shows how long the ban lasts. Resolves to whether the user is banned. */
  private async notifyIfBanned(): Promise<boolean> {
    const ban = await this.loadBan();
    // Not awaited, so `open` and `send` stop without waiting for the user to close the notice.
    if (ban.isBan) void showBanNotice(ban);
    return ban.isBan;
  }

  private async loadBan(): Promise<BanInfoItem> {
    const ban = await this.services.bans.getCommentBan();
    runInAction(() => {
      this.ban = ban;
    });
    return ban;
  }
}
