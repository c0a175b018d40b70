import { makeAutoObservable } from 'mobx';
import { formatDate } from '@/app/dates';
import type { Disposer } from '@/app/navigation/Layer';
import { navigator } from '@/app/navigation/Navigator';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import type { MessageRecord } from '@/im/client/store/records';
import { AlbumApplyContent, AlbumUnlockedContent } from '@/im/contents';
import { AlbumAnswer } from '@/im/contents/AlbumAnswer';
import { imOf } from '@/im/service/imOf';
import { sendWithErrorToast } from '@/im/service/sendWithErrorToast';
import { switchesOf } from '@/settings/switches/AccountSwitches';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { ownAlbumOf } from '../album/OwnAlbum';
import type { UserProfile } from './UserProfile';

/**
 * The private album on a user's page. The owner opens the album to everybody or only to some people. Other
 * visitors see blurred photos and can request access.
 */
export class HomeAlbum {
  /** Whether the visitor has opened another page above this one. A full-screen photo doesn't count. */
  private hasLeft = false;

  constructor(
    private readonly services: Services,
    private readonly profile: UserProfile,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /**
   * The URLs of the photos. While the page shows another user's cached profile, the URLs are empty, because
   * the visitor may have lost access to the photos. On the user's own page, they include uploaded photos that
   * the server hasn't added to the album yet.
   */
  get photos(): readonly string[] {
    const { isOwn, details } = this.profile;
    if (!isOwn) return details?.privateAlbum ?? [];
    const uploaded = ownAlbumOf(this.services).photos.filter((photo) => photo.serverPath);
    return uploaded.map(({ picture }) => picture);
  }

  get isPublic(): boolean {
    const { isOwn, details } = this.profile;
    const isPublic = isOwn ? switchesOf(this.services).isOn('openPrivateAlbum') : details?.openPrivateAlbum;
    return isPublic ?? false;
  }

  /**
   * Whether the visitor may see the photos. They can see a public album, their own album, and albums that the
   * owner has opened to them.
   */
  get canView(): boolean {
    return this.profile.isOwn || this.isPublic || this.profile.person.albumPermission;
  }

  /** Checks the visitor's access when the owner sends a message that opens the album to the visitor. */
  ready(): Disposer {
    const isUnlocking = ({ body, fromUid }: MessageRecord) =>
      body.type === AlbumUnlockedContent.type && fromUid === this.profile.person.imUid;
    const { newMessages } = imOf(this.services).events;
    return newMessages.add(`album of ${this.profile.person.userId}`, (messages) => {
      // If the visitor has left, the check can wait until they return.
      if (!this.hasLeft && messages.some(isUnlocking)) this.checkAccess();
    });
  }

  /**
   * Checks the visitor's access when they return from another page, such as a chat with the owner. Closing a
   * photo causes no check, because the owner sees each check as a visit.
   *
   * Call the returned function when another page or a photo covers this page.
   */
  onPageVisible(): Disposer {
    // If a link has led back to the page, the page is already fetching the profile.
    if (this.hasLeft && !this.profile.isVisiting) this.checkAccess();
    this.hasLeft = false;
    return () => {
      const cover = navigator.openLayers.findLast(({ kind }) => kind === 'page' || kind === 'viewer');
      this.hasLeft = cover?.kind !== 'viewer';
    };
  }

  /** Asks the owner for access to the album, at most once per day. */
  async requestAccess(): Promise<void> {
    // Check the access again, because the owner may have opened the album since the page was loaded.
    void this.profile.visit();
    // The English text ends with a space.
    const confirmText = t('sendAlbumRequest').trim();
    const isWanted = await showConfirmDialog({ title: t('requestAlbumAccess'), confirmText });
    if (!isWanted || this.canView) return;
    if (await this.sendRequestOncePerDay()) showToast(t('albumAccessRequested'));
  }

  /**
   * Checks whether the owner has opened or closed the album since the page was loaded. The owner sees each
   * check as a visit, so call this only if a change is likely.
   */
  private checkAccess(): void {
    const { isOwn, details } = this.profile;
    if (details?.privateAlbum.length && !isOwn) void this.profile.visit();
  }

  /** Sends an access request, unless one has already been sent today. Resolves to false if sending fails. */
  private async sendRequestOncePerDay(): Promise<boolean> {
    const { services } = this;
    const { person } = this.profile;
    const key = services.currentUser.userKey(`_album_request_date_${person.userId}`);
    const today = formatDate(new Date(), 'yyyy-M-d');
    if (services.store.getString(key) === today) return true;
    const request = AlbumApplyContent.create({ status: AlbumAnswer.none });
    const action = new BlockingAction(services.reportError);
    const isSent = await action.run(() => sendWithErrorToast(services, person, request));
    if (!isSent) return false;
    await services.store.setString(key, today);
    return true;
  }
}
