import { makeAutoObservable, reaction } from 'mobx';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { PageProps } from '@/app/navigation/routeTable';
import type { Services } from '@/app/services';
import { Playback } from '@/ui_kit/video/Playback';
import { PostDetailController } from '../page/PostDetailController';

/** A video post's page: the post with its comments, and the playback of the video. */
export class VideoPostController implements PageController {
  readonly detail: PostDetailController;
  readonly playback: Playback;
  areCommentsOpen = false;
  /** Whether the post's whole text is shown on top of the video. */
  isTextExpanded = false;

  constructor(services: Services, props: PageProps<'/community_post_video'>) {
    this.detail = new PostDetailController(services, props);
    this.playback = new Playback({ start: (props.initialPositionMs ?? 0) / 1000 });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    const { comments } = this.detail;
    return [
      ...this.detail.ready(),
      // Show the comment that the user has opened from a notification.
      reaction(
        () => comments.highlightedId,
        (commentId) => {
          if (commentId !== undefined) this.openComments();
        },
      ),
    ];
  }

  onReopen(props: PageProps<'/community_post_video'>): void {
    this.detail.onReopen(props);
  }

  close(): void {
    this.detail.close();
  }

  openComments(): void {
    this.areCommentsOpen = true;
  }

  closeComments(): void {
    this.areCommentsOpen = false;
  }

  setTextExpanded(isExpanded: boolean): void {
    this.isTextExpanded = isExpanded;
  }

  /** A tap on the video closes the comments if they are open. Otherwise it pauses or continues the video. */
  onTap(): void {
    if (this.areCommentsOpen) this.closeComments();
    else this.playback.toggle();
  }
}
