import { makeAutoObservable, reaction, runInAction } from 'mobx';
import { makeCommentInfo, makeCommentSubInfo } from '@/api/client/feedRecords';
import type { BanInfoItem } from '@/api/schema/gen/user/v1/user_pb';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { submissionsOf } from '@/app/sync/Submissions';
import { t } from '@/app/texts/texts';
import type { PostStore } from '@/feed/store/PostStore';
import { checkCommentPermission } from '@/feed/store/permissions';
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
import { findBlockedWord } from './blockedWords';
import { CommentDraft } from './CommentDraft';

const MAX_IMAGE_SIZE = { width: 750, height: 750 };

/** Where the user writes under a post: who may, whom he answers, and what he wrote until the server has it. */
export class CommentPanelController {
  readonly draft: CommentDraft;
  isOpen = false;
  /** The user has just said what he answers. Else half an answer goes on, until nothing is left of it. */
  private isTapped = false;
  /** The draft as it was when the panel opened. */
  private found?: Pick<CommentDraft, 'answered' | 'image'> & { text: string } = undefined;
  private ban?: BanInfoItem = undefined;
  private readonly posts: PostStore;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Services,
    private readonly comments: PostComments,
  ) {
    this.posts = postStoreOf(services);
    const key = services.currentUser.unsentKey('comment_draft', comments.postId);
    this.draft = new CommentDraft(services, key);
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get permission(): ReturnType<typeof checkCommentPermission> {
    if (this.ban?.isBan) return 'commentsBanned';
    const post = this.posts.post(this.comments.postId);
    return post ? checkCommentPermission(post, this.posts.people.get(post.authorId)) : 'ok';
  }

  get answeredName(): string {
    const { authorId = 0 } = this.posts.post(this.comments.postId) ?? {};
    const { answered } = this.draft;
    const author = answered ? answered.author : this.posts.people.get(authorId);
    const isSelf = author?.userId === this.services.currentUser.userId;
    return isSelf ? t('me') : (author?.nickname ?? '');
  }

  /** Pictures are for members. */
  get mayAddImage(): boolean {
    return this.services.currentUser.isVip;
  }

  ready(): Disposer[] {
    void this.checkBan();
    const { draft } = this;
    return [
      this.hide,
      ...draft.ready(),
      pickMentionOnAtSign(draft.input),
      reaction(
        () => draft.isEmpty && !this.isTapped,
        (isOver) => isOver && draft.answer(undefined),
      ),
    ];
  }

  /** To answer the post or a comment. While somebody writes, a tap elsewhere only puts the panel away. */
  async open(answered?: Comment): Promise<void> {
    if (this.isOpen) return this.hide();
    if ((await this.isBanned()) || this.permission !== 'ok') return;
    const { draft } = this;
    runInAction(() => {
      this.isTapped = answered !== undefined;
      this.found = { answered: draft.answered, image: draft.image, text: draft.input.text };
      if (answered || draft.isEmpty) draft.answer(answered);
      this.isOpen = true;
    });
    draft.input.focus();
  }

  hide(): void {
    if (!this.isOpen) return;
    this.isOpen = false;
    const { draft, found } = this;
    // Whoever wrote nothing here may have tapped a comment by mistake: his text is still for whom it was begun.
    if (draft.input.text === found?.text && draft.image === found.image) draft.answer(found.answered);
  }

  pickMention(): Promise<void> {
    return insertPickedMention(this.draft.input);
  }

  async pickImage(): Promise<void> {
    const { draft, services } = this;
    if (draft.image && !(await showConfirmDialog({ title: t('replaceImageQuestion') }))) return;
    const [picture] = await pickImages(services, { max: 1 });
    const image = picture && (await cropImageForUpload({ picture, most: MAX_IMAGE_SIZE, free: true }));
    if (image) draft.attachImage(image);
    draft.input.focus();
  }

  async send(): Promise<void> {
    // Whoever sends it means the one whom it answers now, also where that fails.
    this.found = undefined;
    if (this.draft.isEmpty || (await this.isBanned())) return;
    const word = findBlockedWord(this.draft.input.textWithoutMentions);
    if (word) {
      await showTipDialog(t('sensitiveWord', { x: word }));
      return this.draft.input.focus();
    }
    await this.action.run(() => this.submitComment());
  }

  private async submitComment(): Promise<void> {
    const { comments, draft } = this;
    const image = await draft.uploadImage();
    const { answered, input } = draft;
    const { text: content, mentioned: mentions } = input;
    const comment = { postId: comments.postId, replyId: answered?.id, content, image, mentions };
    // What he types meanwhile is for the same one.
    this.isTapped = true;
    const commentId = await draft.send(comment);
    if (!commentId) {
      // The post may be gone.
      void this.posts.loadDetail(comments.postId, true);
      return;
    }
    const written = { content, image, mentions, releaseTime: t('justNow') };
    if (answered) {
      const [user, replyUser] = [this.self, answered.author];
      const info = { ...written, subCommentId: commentId, replyId: answered.id, user, replyUser };
      comments.addReply(answered, makeCommentSubInfo(info));
    } else {
      comments.add(makeCommentInfo({ ...written, commentId, author: this.self }));
    }
    if (draft.isEmpty) this.hide();
    // What got no answer, and was corrected since, may be there, too: its writer sees both.
    if (submissionsOf(this.services).hasPending) void comments.list.refetchLoaded();
  }

  private get self() {
    const { profile } = this.services.currentUser;
    const { userId, avatar, nickname, vipLevel, isVerified: verified, showVip } = profile;
    return { userId, avatar, nickname, vipLevel, verified, showVip };
  }

  /** Somebody who may not comment for a time is told until when. */
  private async isBanned(): Promise<boolean> {
    const ban = await this.checkBan();
    if (ban.isBan) void showBanNotice(ban);
    return ban.isBan;
  }

  private async checkBan(): Promise<BanInfoItem> {
    const ban = await this.services.bans.getCommentBan();
    runInAction(() => {
      this.ban = ban;
    });
    return ban;
  }
}
