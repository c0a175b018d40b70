import { compareStructural, makeAutoObservable, reaction, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/cachedReply';
import { ClubClub, type PlaceDetail } from '@/api/client/club';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { PageProps } from '@/app/navigation/routeTable';
import type { Services } from '@/app/services';
import { findBlockedWord } from '@/app/texts/blockedPostWords';
import { t } from '@/app/texts/texts';
import type { LocalPath } from '@/device/files';
import { pickLocation } from '@/map/places/pickLocation';
import { insertPickedMention, pickMentionOnAtSign } from '@/people/picker/insertPickedMention';
import { showBanNotice } from '@/ui_kit/dialogs/showBanNotice';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { showToast } from '@/ui_kit/feedback/overlay';
import { ensureLocationPermission } from '@/ui_kit/permissions/ensurePermission';
import { discardPost } from './discardPost';
import { updatePosition } from './findPosition';
import { MediaCompressor } from './MediaCompressor';
import { MediaPicker } from './MediaPicker';
import { PostDraft } from './PostDraft';
import { contentOf, type PostDrafts, postDraftsOf } from './PostDrafts';
import { type PostFile, pendingUploads } from './postFiles';
import { publishPost } from './postSubmission';

/** The draft is saved at this interval while the user writes. */
const AUTOSAVE_INTERVAL_MS = 1000;

/** What to do with an unsent post when the user leaves the page. */
export type LeaveChoice = 'save' | 'discard';

interface PageLinks {
  close: () => void;
  /** Lets the user choose what to do with the post. Resolves to undefined if they stay on the page. */
  confirmLeave: () => Promise<LeaveChoice | undefined>;
}

/**
 * The page for writing a post. Submitting closes it immediately, and the upload continues in the background.
 */
export class PublishController implements PageController {
  readonly draft: PostDraft;
  readonly media: MediaPicker;
  private readonly drafts: PostDrafts;
  private readonly compressor: MediaCompressor;
  /** The place where the user checks in. Undefined until it has loaded, and for posts without a check-in. */
  checkInPlace?: PlaceDetail = undefined;
  /**
   * Every file that was ever in the post. Unused files are deleted only when the page closes, because the
   * restored draft may be saved again with its files.
   */
  private readonly usedFiles = new Set<LocalPath>();
  /**
   * The draft is saved automatically only in the state "editing". In the state "submitted", the compressor
   * keeps running after the page has closed.
   */
  private state: 'editing' | 'submitted' | 'left' = 'editing';
  /** Whether the user is choosing what to do with the unsent post. In the meantime, it isn't published. */
  private isLeaving = false;
  /**
   * True if the restored draft turned out to be published already, but the page still shows it because the
   * user has edited it.
   */
  private isRestoredDraftPublished = false;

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
    // Updates the position, which may be outdated if the app has been open for a long time.
    void updatePosition(this.services.location);
    const { draft } = this;
    return [
      pickMentionOnAtSign(draft.input),
      reaction(() => draft.checkInPlaceId, this.loadCheckInPlace, { fireImmediately: true }),
      // Close the album strip to make room for the keyboard.
      reaction(() => draft.input.isFocused, this.media.closeAlbumStrip),
      reaction(() => this.isRestoredDraftDeleted, this.onRestoredDraftDeleted),
      reaction(() => draft.snapshot, this.autosave, { delay: AUTOSAVE_INTERVAL_MS }),
      reaction(() => draft.files, this.compressFiles, { equals: compareStructural }),
    ];
  }

  /**
   * Called when the page is opened again while it is already open. Changes or removes the place where the
   * user checks in.
   */
  onReopen({ clubId: placeId }: PageProps<'/community_publish'>): void {
    this.draft.checkInPlaceId = placeId;
  }

  close(): void {
    if (this.state !== 'submitted') this.compressor.stop();
    void this.drafts.deleteUnusedFiles([...this.usedFiles]);
  }

  openMentionPicker(): Promise<void> {
    return insertPickedMention(this.draft.input);
  }

  async pickPlace(): Promise<void> {
    if (!(await ensureLocationPermission(this.services, 'nearbySpots'))) return;
    const place = await pickLocation();
    if (place) this.draft.setPlace(place);
  }

  /** Runs when the user taps the back arrow or the phone's back button. */
  async leave(): Promise<void> {
    if (this.draft.isEmpty) return this.leaveEmpty();
    this.isLeaving = true;
    const choice = await this.page.confirmLeave();
    if (choice === 'save') await this.saveAndClose();
    if (choice === 'discard') await this.discardAndClose();
    this.isLeaving = false;
  }

  private async leaveEmpty(): Promise<void> {
    const { drafts, draft } = this;
    this.state = 'left';
    // Clearing the text doesn't discard a restored draft. Save the original version again, so that the page
    // restores this version the next time it opens.
    if (draft.restored && !this.isRestoredDraftPublished) await drafts.save(draft.restored);
    else await drafts.remove(draft.id);
    this.page.close();
  }

  private async saveAndClose(): Promise<void> {
    if (!(await this.drafts.save(this.draft.snapshot))) return showToast(t('phoneFull'));
    this.state = 'left';
    this.page.close();
  }

  private async discardAndClose(): Promise<void> {
    this.state = 'left';
    await discardPost(this.services, this.draft.snapshot);
    this.page.close();
  }

  async submit(): Promise<void> {
    const { draft, services, compressor } = this;
    if (!(await this.checkPost())) return;
    // In the meantime, the user may have tapped twice or left the page, or `onRestoredDraftDeleted` may have
    // emptied the draft.
    if (this.state !== 'editing' || this.isLeaving || !draft.canSubmit) return;
    this.state = 'submitted';
    void publishPost(services, draft.snapshot, compressor);
    this.page.close();
  }

  /**
   * Returns whether the post can be submitted. If the user is banned or the text contains a blocked word,
   * shows the reason.
   */
  private async checkPost(): Promise<boolean> {
    const { draft, media } = this;
    if (!(await media.finishSelection()) || this.state !== 'editing' || !draft.canSubmit) return false;
    if (await this.closeIfBanned()) return false;
    const word = findBlockedWord(draft.input.textWithoutMentions);
    if (word) await showTipDialog(t('sensitiveWord', { x: word }));
    return !word;
  }

  private get isRestoredDraftDeleted(): boolean {
    const { restored } = this.draft;
    return restored !== undefined && !this.drafts.find(restored.id);
  }

  /**
   * The stored draft is deleted while this page is open if an earlier attempt to publish it turns out to have
   * succeeded. Empties the page, so that the user doesn't publish the same post twice. Keeps a text that they
   * have edited.
   */
  private onRestoredDraftDeleted(isDeleted: boolean): void {
    const { draft, state } = this;
    if (!isDeleted || state !== 'editing') return;
    this.isRestoredDraftPublished = contentOf(draft.snapshot) !== contentOf(draft.restored!);
    if (!this.isRestoredDraftPublished) draft.reset();
  }

  private async autosave(): Promise<void> {
    if (this.state === 'editing' && !this.draft.isEmpty) await this.drafts.save(this.draft.snapshot);
  }

  private compressFiles(files: readonly PostFile[]): void {
    this.compressor.compressOnly(pendingUploads(this.draft.snapshot));
    for (const { path } of files) this.usedFiles.add(path);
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

  /** Reads the place from the cache, because the user has just come from the place's page. */
  private async loadCheckInPlace(placeId?: number): Promise<void> {
    const place = placeId && (await cachedReply(() => ClubClub.getClubDetail(placeId)));
    runInAction(() => {
      // Ignore the place if the page has been reopened for another place in the meantime.
      if (this.draft.checkInPlaceId === placeId) this.checkInPlace = place || undefined;
    });
  }

  private async restoreDraft(): Promise<void> {
    const stored = this.drafts.latest;
    if (!stored) return;
    const media = await this.drafts.findMedia(stored);
    const hasStartedWriting = !this.draft.isEmpty;
    if (hasStartedWriting) return;
    this.draft.restore(stored, media);
  }
}
