import { makeAutoObservable } from 'mobx';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import { navigator } from '@/app/navigation/Navigator';
import type { Services } from '@/app/services';
import { autosaveText } from '@/app/stores/autosaveDraft';
import type { UnsentKey } from '@/app/stores/unsentKeys';
import { t } from '@/app/texts/texts';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { CommentDraft } from '../writing/CommentDraft';

/** The page for writing a single reply. It opens from a notification about a post or comment. */
export class FastReply implements PageController {
  private readonly key: UnsentKey;
  private readonly draft: CommentDraft;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Services,
    private readonly postId: number,
    /** 0 for a reply to the post itself. */
    commentId: number,
    private readonly onSent: () => void,
  ) {
    this.key = services.currentUser.unsentKey('reply_text', postId, commentId);
    this.draft = new CommentDraft(services, this.key);
    if (commentId) this.draft.setReplyTo({ id: commentId });
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    const { draft, services, key } = this;
    return [
      // Discard the text when the page closes, because the user has confirmed this. If the session has
      // expired, the user wasn't asked, so keep the text. This must run before the functions from
      // `draft.ready`, which end the saving of the draft.
      () => {
        if (services.currentUser.token) draft.input.reset();
      },
      ...draft.ready(),
      // Restores text that an older version of the app stored in a different format.
      autosaveText(services, key, () => '', this.write),
    ];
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

  async send(): Promise<void> {
    const { draft, postId } = this;
    if (this.isEmpty) return showToast(t('replyEmpty'));
    await this.action.run(async () => {
      if (!(await draft.send(postId))) return;
      this.onSent();
      showToast(t('replySent'));
      postStoreOf(this.services).adjustCount(postId, 'commentCount', 1);
      this.refreshPostPage();
    });
  }

  /** Loads the new reply on the post's page, if that page is still open behind this one. */
  private refreshPostPage(): void {
    const { postId } = this;
    const postPages = navigator.openLayers.filter((page) => page.props.postId === postId);
    for (const page of postPages) page.reopen({ postId });
  }
}
