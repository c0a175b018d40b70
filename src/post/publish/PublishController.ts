import { compareStructural, makeAutoObservable, reaction, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/callApi';
import { ClubClub } from '@/api/client/club';
import type { GetClubDetailReply } from '@/api/schema/gen/club/v1/club_pb';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { PageProps } from '@/app/navigation/routeTable';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { isLocalPath, type LocalPath } from '@/device/files';
import { pickLocation } from '@/map/places/pickLocation';
import { followAtSigns, mentionIn } from '@/people/picker/mentionIn';
import { showBanNotice } from '@/ui_kit/dialogs/showBanNotice';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { showToast } from '@/ui_kit/feedback/overlay';
import { explainPermission } from '@/ui_kit/permissions/askPermission';
import { findBlockedWord } from '../writing/blockedWords';
import { MediaCompressor, pendingUploads } from './MediaCompressor';
import { MediaPicker } from './MediaPicker';
import { PostDraft } from './PostDraft';
import { type PostDrafts, postDraftsOf, type StoredPostDraft } from './PostDrafts';
import { postPublisherOf } from './PostPublisher';

/** In ms: an app that is ended while somebody writes loses no more than that. */
const KEEP_DELAY = 1000;

/** What becomes of a post that is left unsent. */
export type LeaveChoice = 'save' | 'discard';

interface PageLinks {
  close: () => void;
  askToKeep: () => Promise<LeaveChoice | undefined>;
}

/** Where a post is written. Sending it closes the page at once; the rest goes on behind all others. */
export class PublishController implements PageController {
  readonly draft: PostDraft;
  readonly media: MediaPicker;
  private readonly drafts: PostDrafts;
  private readonly compressor: MediaCompressor;
  /** Where the user checks in. */
  checkInPlace?: GetClubDetailReply = undefined;
  /** What the phone held when the page opened. */
  private before?: StoredPostDraft;
  /** Clips and covers: until the page ends the user may go back to any of them. */
  private readonly made = new Set<LocalPath>();
  /** Sent, kept or thrown away: what is still on the page no longer counts. */
  private settled = false;

  constructor(
    private readonly services: Services,
    private readonly signal: AbortSignal,
    clubId: number | undefined,
    private readonly page: PageLinks,
  ) {
    this.draft = new PostDraft(clubId);
    this.media = new MediaPicker(services, this.draft);
    this.drafts = postDraftsOf(services);
    this.compressor = new MediaCompressor(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    void this.stopBanned();
    void this.restoreDraft().then(this.media.loadAlbumStrip);
    void this.locate();
    const { draft } = this;
    return [
      followAtSigns(draft.input),
      reaction(() => draft.clubId, this.findPlace, { fireImmediately: true }),
      // The keyboard needs the room.
      reaction(() => draft.input.focused, this.media.closeAlbumStrip),
      reaction(() => draft.snapshot, this.save, { delay: KEEP_DELAY }),
      reaction(
        () => draft.pieces,
        (pieces) => {
          this.compressor.setPieces(pendingUploads(draft.snapshot));
          for (const { path } of pieces) this.made.add(path);
        },
        { equals: compareStructural },
      ),
    ];
  }

  /** From another place, or none: the post belongs where its user came from last. */
  reopened({ clubId }: PageProps<'/community_publish'>): void {
    this.draft.clubId = clubId;
  }

  close(): void {
    if (!this.settled) this.compressor.stop();
    void this.drafts.removeUnneeded([...this.made]);
  }

  openMentionPicker(): Promise<void> {
    return mentionIn(this.draft.input);
  }

  async pickPlace(): Promise<void> {
    if (!(await explainPermission(this.services, 'nearbySpots'))) return;
    const place = await pickLocation();
    if (place) this.draft.setPlace(place);
  }

  /** The back arrow, and the phone's back button. */
  async leave(): Promise<void> {
    const { draft, before } = this;
    if (draft.isEmpty) {
      // Emptied, but not thrown away: the next visit finds it again.
      await this.settle(() => (before ? this.drafts.save(before) : this.drafts.remove(draft.id)));
      return;
    }
    const choice = await this.page.askToKeep();
    if (choice === 'save') {
      if (await this.drafts.save(draft.snapshot)) await this.settle();
      else showToast(t('phoneFull'));
    }
    if (choice === 'discard') await this.settle(() => postPublisherOf(this.services).discard(draft.snapshot));
  }

  async submit(): Promise<void> {
    const { draft, media, services } = this;
    await media.reading;
    // It may have been a video, which has yet to be cut.
    if (this.settled || media.editorOpen || !draft.isReady || (await this.stopBanned())) return;
    const word = findBlockedWord(draft.input.text);
    if (word) return showTipDialog(t('sensitiveWord', { x: word }));
    if (this.settled) return;
    const here = services.location.position;
    const post = { ...draft.snapshot, place: draft.place ?? (here && { address: '', ...here }) };
    this.settled = true;
    void postPublisherOf(services).publish({ post, media: draft.media, compressor: this.compressor });
    this.page.close();
  }

  private async settle(end?: () => Promise<unknown>): Promise<void> {
    this.compressor.stop();
    this.settled = true;
    await end?.();
    this.page.close();
  }

  private async save(): Promise<void> {
    if (!this.settled && !this.draft.isEmpty) await this.drafts.save(this.draft.snapshot);
  }

  /** Whoever may not post for a time is told until when, and leaves. */
  private async stopBanned(): Promise<boolean> {
    const ban = await this.services.bans.getPostBan();
    // On a slow line he may have gone by himself.
    if (ban.isBan && !this.signal.aborted) {
      await showBanNotice(ban);
      this.page.close();
    }
    return ban.isBan;
  }

  /** Others see the post where its author is, who may have gone far with the app open. */
  private async locate(): Promise<void> {
    const { location } = this.services;
    if (await location.check({ mayAsk: false })) await location.locate();
  }

  /** Its page was open a moment ago. */
  private async findPlace(clubId?: number): Promise<void> {
    const place = clubId && (await cachedReply(() => ClubClub.getClubDetail(clubId)));
    runInAction(() => {
      this.checkInPlace = place || undefined;
    });
  }

  private async restoreDraft(): Promise<void> {
    const { gallery, files } = this.services.device;
    const stored = this.drafts.latest;
    if (!stored) return;
    const found = (await Promise.all(stored.media.map((path) => gallery.find(path)))).filter(
      (asset) => asset !== undefined,
    );
    const clip = stored.video?.videoUrl;
    const isWhole = !clip || (isLocalPath(clip) && (await files.find(clip)) !== undefined);
    // Somebody who has begun to write meanwhile goes on.
    if (!this.draft.isEmpty) return;
    this.before = stored;
    this.draft.restore(stored, isWhole ? found : []);
  }
}
