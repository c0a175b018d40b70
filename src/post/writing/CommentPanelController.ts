import { makeAutoObservable, observableRef, reaction, runInAction } from 'mobx';
import { FeedComment } from '@/api/client/feed';
import { makeCommentInfo, makeCommentSubInfo } from '@/api/client/feedRecords';
import type { BanInfoItem } from '@/api/schema/gen/user/v1/user_pb';
import type { Services } from '@/app/services';
import { showBanNotice } from '@/app/session/Bans';
import { t } from '@/app/texts/texts';
import type { LocalFile } from '@/device/files';
import type { PostStore } from '@/feed/store/PostStore';
import { checkCommentPermission } from '@/feed/store/permissions';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { cropImageForUpload } from '@/media/cropImageForUpload';
import { pickImages } from '@/media/pickImages';
import { uploadImage } from '@/media/upload/uploadImage';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { ButtonWork } from '@/ui_kit/feedback/ButtonWork';
import { showToast } from '@/ui_kit/feedback/overlay';
import { parseRichText } from '@/ui_kit/richtext/parseRichText';
import { RichInputState } from '@/ui_kit/richtext/RichInputState';
import type { Comment } from '../comments/Comment';
import type { PostComments } from '../comments/PostComments';
import { pickMention } from '../mentions/pickMention';
import { findBlockedWord } from './blockedWords';
import { type DraftKey, keepCommentDraft, readCommentDraft } from './commentDraft';

export const LONGEST_COMMENT = 256;
const MOST_MENTIONS = 10;
/** In ms: an app that is ended while somebody writes loses no more than that. */
const DRAFT_DELAY = 1000;
const LARGEST_IMAGE = { width: 750, height: 750 };

/** What the user writes under a post, until the server has it. */
export class CommentPanelController {
  /** Comments show no stickers, so neither does the field. */
  readonly input = new RichInputState(LONGEST_COMMENT, ['mention', 'topic']);
  image?: LocalFile = undefined;
  isOpen = false;
  /** Nothing for a comment on the post itself. */
  answered?: Comment = undefined;
  private ban?: BanInfoItem = undefined;
  private readonly posts: PostStore;
  private readonly work: ButtonWork;
  private readonly draftKey: DraftKey;
  private readonly watches: (() => void)[];

  constructor(
    private readonly services: Services,
    private readonly comments: PostComments,
  ) {
    this.posts = postStoreOf(services);
    this.work = new ButtonWork(services.reportError);
    this.draftKey = services.currentUser.userKey(`_comment_draft_${comments.postId}`);
    makeAutoObservable<this, 'services' | 'comments' | 'ban' | 'posts' | 'work' | 'draftKey' | 'watches'>(
      this,
      {
        input: false,
        image: observableRef,
        answered: observableRef,
        ban: observableRef,
        services: false,
        comments: false,
        posts: false,
        work: false,
        draftKey: false,
        watches: false,
      },
    );
    void this.restoreDraft();
    this.watches = [
      reaction(
        () => this.input.text,
        (text, before) => text === `${before}@` && this.turnIntoMention(),
      ),
      reaction(
        () => [this.input.text, this.image],
        () => this.keepDraft(),
        { delay: DRAFT_DELAY },
      ),
    ];
  }

  /** "ok", or why the user can't comment here. */
  get permission(): string {
    if (this.ban?.isBan) return '暂无评论权限';
    const post = this.posts.post(this.comments.postId);
    return post ? checkCommentPermission(post, this.posts.relationTo(post.authorId)) : 'ok';
  }

  get answeredName(): string {
    const { authorId = 0 } = this.posts.post(this.comments.postId) ?? {};
    const author = this.answered ? this.answered.author : this.posts.author(authorId);
    const isSelf = author?.userId === this.services.currentUser.userId;
    return isSelf ? t('text00167') : (author?.nickname ?? '');
  }

  /** Pictures are for members. */
  get mayAddImage(): boolean {
    return this.services.currentUser.isVip;
  }

  get isEmpty(): boolean {
    return this.input.text.trim() === '' && !this.image;
  }

  ready(): void {
    void this.checkBan();
  }

  close(): void {
    for (const stop of this.watches) stop();
    this.hide();
  }

  /** To answer the post or a comment. While somebody writes, a tap elsewhere only puts the panel away. */
  async open(answered?: Comment): Promise<void> {
    if (this.isOpen) return this.hide();
    if ((await this.isBanned()) || this.permission !== 'ok') return;
    runInAction(() => {
      this.answered = answered;
      this.isOpen = true;
    });
    this.input.focus();
  }

  hide(): void {
    this.isOpen = false;
    this.keepDraft();
  }

  async pickMention(): Promise<void> {
    if (this.input.text.split('@').length > MOST_MENTIONS) return showToast(t('text00160'));
    const user = await pickMention();
    if (user) this.input.addMention(user);
    this.input.focus();
  }

  async pickImage(): Promise<void> {
    if (this.image && !(await showConfirmDialog({ title: t('text00161') }))) return;
    const [picture] = await pickImages(this.services, { max: 1 });
    const image = picture && (await cropImageForUpload({ picture, most: LARGEST_IMAGE }));
    if (image) this.attachImage(image);
    this.input.focus();
  }

  attachImage(image: LocalFile): void {
    this.removeImage();
    this.image = image;
  }

  removeImage(): void {
    if (this.image) void this.services.device.files.remove(this.image.path);
    this.image = undefined;
  }

  async send(): Promise<void> {
    if (this.isEmpty || (await this.isBanned())) return;
    const word = findBlockedWord(this.input.text);
    if (word) return showTipDialog(t('text00172', { x: word }));
    await this.work.run(() => this.publish());
  }

  /** What was written stays until the server has taken it. */
  private async publish(): Promise<void> {
    const { answered, comments, mentions } = this;
    const { text: content } = this.input;
    const image = this.image && (await uploadImage(this.image.file, 'comment'));
    const extras = { image, mentions };
    const reply = await FeedComment.publish(content, comments.postId, answered?.id, extras);
    if (!reply) return;
    const { commentId } = reply;
    const written = { content, ...extras, releaseTime: t('text00049') };
    if (answered) {
      const [user, replyUser] = [this.self, answered.author];
      const info = { ...written, subCommentId: commentId, replyId: answered.id, user, replyUser };
      comments.addReply(answered, makeCommentSubInfo(info));
    } else {
      comments.add(makeCommentInfo({ ...written, commentId, author: this.self }));
    }
    this.input.reset();
    this.removeImage();
    this.hide();
  }

  /** Whoever was picked and is still named. */
  private get mentions(): Record<string, number> {
    const pieces = parseRichText(this.input.text, { mentions: this.input.mentions });
    return Object.fromEntries(
      pieces.flatMap((piece) =>
        piece.kind === 'mention' && piece.userId ? [[piece.text.slice(1), piece.userId]] : [],
      ),
    );
  }

  private get self() {
    const { profile, userSetting } = this.services.currentUser;
    const { userId, avatar, nickname, vipLevel, isVerified: verified } = profile;
    return { userId, avatar, nickname, vipLevel, verified, showVip: userSetting.showVip };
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

  /** A typed at sign asks whom it means. */
  private turnIntoMention(): void {
    this.input.deleteBackward();
    void this.pickMention();
  }

  private async restoreDraft(): Promise<void> {
    const { store, device } = this.services;
    const { text, mentions, image: path } = readCommentDraft(store, this.draftKey);
    this.input.reset(text, mentions);
    const file = path && (await device.files.find(path));
    runInAction(() => {
      if (file) this.image ??= { path, file };
    });
  }

  private keepDraft(): void {
    const { text, mentions } = this.input;
    void keepCommentDraft(this.services.store, this.draftKey, { text, mentions, image: this.image?.path });
  }
}
