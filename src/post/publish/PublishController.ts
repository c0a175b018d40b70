import { compareStructural, makeAutoObservable, reaction, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/callApi';
import { ClubClub } from '@/api/client/club';
import type { GetClubDetailReply } from '@/api/schema/gen/club/v1/club_pb';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { PageProps } from '@/app/navigation/routeTable';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { isLocalPath, type LocalPath } from '@/device/files';
import type { Position } from '@/device/positioning';
import { pickLocation } from '@/map/places/pickLocation';
import { insertPickedMention, pickMentionOnAtSign } from '@/people/picker/insertPickedMention';
import { showBanNotice } from '@/ui_kit/dialogs/showBanNotice';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { showToast } from '@/ui_kit/feedback/overlay';
import { explainPermission } from '@/ui_kit/permissions/ensurePermission';
import { findBlockedWord } from '../writing/blockedWords';
import { MediaCompressor, pendingUploads } from './MediaCompressor';
import { MediaPicker } from './MediaPicker';
import { PostDraft } from './PostDraft';
import { type PostDrafts, postDraftsOf, type StoredPostDraft } from './PostDrafts';
import { postPublisherOf } from './PostPublisher';

/** The draft is saved at this interval while the user writes. */
const AUTOSAVE_INTERVAL_MS = 1000;

/** Submitting a post waits no longer than this for the user's position. */
const LOCATE_TIMEOUT_MS = 2000;

/** What to do with an unsent post when the user leaves the page. */
export type LeaveChoice = 'save' | 'discard';

interface PageLinks {
  close: () => void;
  askToSave: () => Promise<LeaveChoice | undefined>;
}

/** The page for writing a post. Submitting closes it at once, and the upload continues in the background. */
export class PublishController implements PageController {
  readonly draft: PostDraft;
  readonly media: MediaPicker;
  private readonly drafts: PostDrafts;
  private readonly compressor: MediaCompressor;
  checkInPlace?: GetClubDetailReply = undefined;
  private restored?: StoredPostDraft;
  /**
   * Every file that was in the post. Unused ones are deleted only when the page closes, since the user may go
   * back.
   */
  private readonly usedFiles = new Set<LocalPath>();
  /** The post was submitted, saved or discarded. From then on, nothing on the page is saved. */
  private settled = false;

  constructor(
    private readonly services: Services,
    private readonly signal: AbortSignal,
    placeId: number | undefined,
    private readonly page: PageLinks,
  ) {
    this.draft = new PostDraft(placeId);
    this.media = new MediaPicker(services, this.draft);
    this.drafts = postDraftsOf(services);
    this.compressor = new MediaCompressor(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    void this.closeIfBanned();
    void this.restoreDraft().then(this.media.loadAlbumStrip);
    void this.updatePosition();
    const { draft } = this;
    return [
      pickMentionOnAtSign(draft.input),
      reaction(() => draft.checkInPlaceId, this.loadCheckInPlace, { fireImmediately: true }),
      // The keyboard needs the space.
      reaction(() => draft.input.isFocused, this.media.closeAlbumStrip),
      reaction(() => draft.snapshot, this.autosave, { delay: AUTOSAVE_INTERVAL_MS }),
      reaction(
        () => draft.files,
        (pieces) => {
          this.compressor.compressOnly(pendingUploads(draft.snapshot));
          for (const { path } of pieces) this.usedFiles.add(path);
        },
        { equals: compareStructural },
      ),
    ];
  }

  /** The page was opened again from another place, or from none. The check-in moves there. */
  onReopen({ placeId }: PageProps<'/community_publish'>): void {
    this.draft.checkInPlaceId = placeId;
  }

  close(): void {
    if (!this.settled) this.compressor.stop();
    void this.drafts.deleteUnusedFiles([...this.usedFiles]);
  }

  openMentionPicker(): Promise<void> {
    return insertPickedMention(this.draft.input);
  }

  async pickPlace(): Promise<void> {
    if (!(await explainPermission(this.services, 'nearbySpots'))) return;
    const place = await pickLocation();
    if (place) this.draft.setPlace(place);
  }

  /** Handles the back arrow and the phone's back button. */
  async leave(): Promise<void> {
    const { draft, restored } = this;
    if (draft.isEmpty) {
      // Clearing a restored draft doesn't discard it: the next visit shows it again.
      await this.settle(() => (restored ? this.drafts.save(restored) : this.drafts.remove(draft.id)));
      return;
    }
    const choice = await this.page.askToSave();
    if (choice === 'save') {
      if (await this.drafts.save(draft.snapshot)) await this.settle();
      else showToast(t('phoneFull'));
    }
    if (choice === 'discard') await this.settle(() => postPublisherOf(this.services).discard(draft.snapshot));
  }

  async submit(): Promise<void> {
    const { draft, media, services } = this;
    await media.pendingSelection;
    // If the last tapped item was a video, its editor is open now.
    if (this.settled || media.isEditorOpen || !draft.canSubmit || (await this.closeIfBanned())) return;
    const word = findBlockedWord(draft.input.textWithoutMentions);
    if (word) return showTipDialog(t('sensitiveWord', { x: word }));
    const here = draft.place ? undefined : await this.findPosition();
    if (this.settled) return;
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

  private async autosave(): Promise<void> {
    if (!this.settled && !this.draft.isEmpty) await this.drafts.save(this.draft.snapshot);
  }

  /** Tells a banned user how long the ban lasts, and closes the page. */
  private async closeIfBanned(): Promise<boolean> {
    const ban = await this.services.bans.getPostBan();
    // The user may have left the page during the request.
    if (ban.isBan && !this.signal.aborted) {
      await showBanNotice(ban);
      this.page.close();
    }
    return ban.isBan;
  }

  /** Undefined if the phone isn't located in time. The last known position may then be in another city. */
  private async findPosition(): Promise<Position | undefined> {
    const { location } = this.services;
    if (!location.positionInCity) {
      const timeout = new Promise<void>((resolve) => setTimeout(resolve, LOCATE_TIMEOUT_MS));
      await Promise.race([this.updatePosition(), timeout]);
    }
    return location.positionInCity;
  }

  /**
   * Updates the user's position, which the post will show. The last one may be old if the app was open for
   * long.
   */
  private async updatePosition(): Promise<void> {
    const { location } = this.services;
    if (await location.checkPermission({ mayAsk: false })) await location.locate();
  }

  /** Reads the place from the cache: the user has just come from its page. */
  private async loadCheckInPlace(placeId?: number): Promise<void> {
    const place = placeId && (await cachedReply(() => ClubClub.getClubDetail(placeId)));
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
    const isAvailable = !clip || (isLocalPath(clip) && (await files.find(clip)) !== undefined);
    // The user may have started writing in the meantime.
    if (!this.draft.isEmpty) return;
    this.restored = stored;
    this.draft.restore(stored, isAvailable ? found : []);
  }
}
