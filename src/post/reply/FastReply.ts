import { makeAutoObservable } from 'mobx';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { refreshOpenPostPage } from '@/feed/store/postNavigation';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { CommentDraft } from '../writing/CommentDraft';

/** The page for writing a single reply. It opens from a notification about a post or comment. */
export class FastReply implements PageController {
  private readonly draft: CommentDraft;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Services,
    private readonly postId: number,
    /** 0 for a reply to the post itself. */
    commentId: number,
    private readonly onSent: () => void,
  ) {
    this.draft = new CommentDraft(services, services.currentUser.unsentKey('reply_text', postId, commentId));
    if (commentId) this.draft.setReplyTo({ id: commentId });
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    return this.draft.ready();
  }

  get text(): string {
    return this.draft.input.text;
  }

  get isEmpty(): boolean {
    return this.draft.isEmpty;
  }

  write(text: string): void {
    this.draft.input.reset(text);
  }

  /** Call this when the user agrees to lose the text. If the session expires instead, the text stays stored. */
  discard(): void {
    this.write('');
  }

  async send(): Promise<void> {
    const { draft, postId } = this;
    if (this.isEmpty) return showToast(t('replyEmpty'));
    await this.action.run(async () => {
      if (!(await draft.send(postId))) return;
      this.onSent();
      showToast(t('replySent'));
      postStoreOf(this.services).adjustCount(postId, 'commentCount', 1);
      // The post's page may still be open behind this one.
      refreshOpenPostPage(postId);
    });
  }
}
