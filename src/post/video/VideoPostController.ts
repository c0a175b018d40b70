import { makeAutoObservable, reaction } from 'mobx';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { PageProps } from '@/app/navigation/routeTable';
import type { Services } from '@/app/services';
import { Playback } from '@/ui_kit/video/Playback';
import { PostDetailController } from '../page/PostDetailController';

/** The page of a video: the post as on every other page, its playback, and the comments that slide over it. */
export class VideoPostController implements PageController {
  readonly detail: PostDetailController;
  readonly playback: Playback;
  showsComments = false;
  /** The text stands over the picture, which steps back meanwhile. */
  isTextOpen = false;

  constructor(services: Services, opened: PageProps<'/community_post_video'>) {
    this.detail = new PostDetailController(services, opened);
    this.playback = new Playback({ start: (opened.initialPositionMs ?? 0) / 1000 });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    const { comments } = this.detail;
    // Whoever came for a comment sees it.
    const showComment = (id?: number) => id && this.openComments();
    return [...this.detail.ready(), reaction(() => comments.highlightedId, showComment)];
  }

  onReopen(opened: PageProps<'/community_post_video'>): void {
    this.detail.onReopen(opened);
  }

  close(): void {
    this.detail.close();
  }

  openComments(): void {
    this.showsComments = true;
  }

  closeComments(): void {
    this.showsComments = false;
  }

  setTextOpen(isOpen: boolean): void {
    this.isTextOpen = isOpen;
  }

  /** A tap on the picture puts away what lies over it, or stops and goes on. */
  tap(): void {
    if (this.showsComments) this.closeComments();
    else this.playback.toggle();
  }
}
