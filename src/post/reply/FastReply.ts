import { makeAutoObservable, runInAction } from 'mobx';
import { FeedComment } from '@/api/client/feed';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';
import { tellFailure } from '@/ui_kit/feedback/tellFailure';

/** One answer, which stays until the back end has it. */
export class FastReply {
  text = '';
  isSending = false;

  constructor(
    private readonly services: Pick<Services, 'reportError'>,
    private readonly postId: number,
    /** 0 for the post itself. */
    private readonly commentId: number,
    private readonly finish: () => void,
  ) {
    makeAutoObservable<this, 'services' | 'postId' | 'commentId' | 'finish'>(
      this,
      { services: false, postId: false, commentId: false, finish: false },
      { autoBind: true },
    );
  }

  write(text: string): void {
    this.text = text;
  }

  async send(): Promise<void> {
    const { text, postId, commentId } = this;
    if (this.isSending) return;
    if (text === '') return showToast(t('replyEmpty'));
    this.isSending = true;
    try {
      if (!(await FeedComment.publish(text, postId, commentId || undefined))) return;
      this.finish();
      showToast(t('replySent'));
    } catch (error) {
      tellFailure(error, this.services.reportError);
    } finally {
      runInAction(() => {
        this.isSending = false;
      });
    }
  }
}
