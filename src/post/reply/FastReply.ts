import { makeAutoObservable } from 'mobx';
import { submissionsOf } from '@/app/choices/Submissions';
import type { Ending, PageController } from '@/app/navigation/Layer';
import { navigator } from '@/app/navigation/Navigator';
import type { Services } from '@/app/services';
import { keepText } from '@/app/stores/keepDraft';
import { t } from '@/app/texts/texts';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { ButtonWork } from '@/ui_kit/feedback/ButtonWork';
import { showToast } from '@/ui_kit/feedback/overlay';
import { commenting } from '../writing/commenting';

/** One answer, which stays until the back end has it. */
export class FastReply implements PageController {
  text = '';
  private readonly work: ButtonWork;

  constructor(
    private readonly services: Services,
    private readonly postId: number,
    /** 0 for the post itself. */
    private readonly commentId: number,
    private readonly finish: () => void,
  ) {
    this.work = new ButtonWork(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Ending[] {
    const name = `_reply_text_${this.postId}_${this.commentId}` as const;
    return [keepText(this.services, name, () => this.text, this.write)];
  }

  get isEmpty(): boolean {
    return this.text.trim() === '';
  }

  write(text: string): void {
    this.text = text;
  }

  async send(): Promise<void> {
    const { text, postId, commentId } = this;
    if (this.isEmpty) return showToast(t('replyEmpty'));
    await this.work.run(async () => {
      const reply = { postId, replyId: commentId || undefined, content: text };
      if (!(await submissionsOf(this.services).submit(commenting, reply))) return;
      this.finish();
      showToast(t('replySent'));
      postStoreOf(this.services).countComments(postId, 1);
      // The post may lie open below: its reader comes back to it and looks for what he has just said.
      for (const page of navigator.open) if (page.props.postId === postId) page.reopen({ postId });
    });
  }
}
