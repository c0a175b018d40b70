/*
 * Drives the controller of the publish page through its public methods, without rendering the
 * page, and checks the draft, the top layer of the navigator, the overlay and the posts that
 * reached the test server. All but the last test get their controller from openPage, whose close
 * mock shows whether the page would have closed. Much of the controller's work runs in reactions
 * and unawaited promises, so the tests either poll with vi.waitFor or hold a reply back with a
 * deferred promise to look at the state in between.
 */
import { describe, expect, it, vi } from 'vitest';
import { cachedReply } from '@/api/client/cachedReply';
import { ClubClub } from '@/api/client/club';
import { UserBanType } from '@/api/schema/gen/user/v1/user_pb';
import { createDeferred } from '@/app/createDeferred';
import { navigator } from '@/app/navigation/Navigator';
import { t } from '@/app/texts/texts';
import { openAppSettings } from '@/device/appSettings';
import type { GalleryAsset } from '@/device/gallery';
import { overlay } from '@/ui_kit/feedback/overlay';
import { PublishController } from './PublishController';
import { setUpPublishTests, startPublishing } from './testPublishing';

// Vitest moves vi.mock above the imports, so the controller and this test share the same mocked
// function.
vi.mock('@/device/appSettings', () => ({ openAppSettings: vi.fn() }));
vi.mock('@/device/pictures/pictures', () => import('./fakePictures'));

setUpPublishTests();

/**
 * A function rather than a value, because vi.waitFor has to read the top layer afresh on each
 * attempt.
 */
const isDialogOpen = () => navigator.top?.kind === 'dialog';

describe('the publish page', () => {
  it('doesn’t publish an empty post', async () => {
    const { openPage } = await startPublishing();
    const { page, draft, close } = await openPage();
    draft.input.reset('   ');
    await page.submit();
    expect(close).not.toHaveBeenCalled();
  });

  it('doesn’t publish a post with a blocked word, and explains why', async () => {
    const { openPage } = await startPublishing();
    const { page, draft, close } = await openPage();
    draft.input.reset('加我微信');
    // Not awaited: submit waits for the tip dialog, which this test leaves open.
    void page.submit();
    await vi.waitFor(() => expect(isDialogOpen()).toBe(true));
    expect(close).not.toHaveBeenCalled();
  });

  it('links the new post to a place if the user opens the publish page from the place’s page', async () => {
    const { server, openPage } = await startPublishing();
    const { page, draft } = await openPage();
    // Fills the cache, as the page of the place does.
    await ClubClub.getClubDetail(201);
    // Changes draft.checkInPlaceId from undefined to 201, which makes the controller's reaction
    // load the place from the cache.
    page.onReopen({ clubId: 201 });
    await vi.waitFor(() => expect(page.checkInPlace?.name).toBe('月下酒窖'));
    draft.input.reset('到了');
    await page.submit();
    await vi.waitFor(() => expect(server.published).toMatchObject([{ content: '到了', clubId: 201 }]));
  });

  it('no longer links the post to a place when the user reopens the page from the feed', async () => {
    const { openPage } = await startPublishing();
    const { page } = await openPage();
    const loadPlace = () => ClubClub.getClubDetail(201);
    await loadPlace();
    page.onReopen({ clubId: 201 });
    // Resets the id before the reply for 201 has been handled. When that reply arrives,
    // loadCheckInPlace compares 201 with undefined and drops the place.
    page.onReopen({});
    // Gives the outdated load time to finish. Without this wait, checkInPlace could be undefined
    // just because nothing had arrived yet.
    await cachedReply(loadPlace);
    expect(page.checkInPlace).toBeUndefined();
  });

  it('opens the phone’s settings instead of the list of places if the user has refused the location permission', async () => {
    const { services, openPage } = await startPublishing();
    services.device.positioning.isAllowed = async () => false;
    await services.store.setBool('permission_location', true);
    const { page } = await openPage();
    const topBefore = navigator.top;
    await page.pickPlace();
    expect(openAppSettings).toHaveBeenCalledOnce();
    expect(navigator.top).toBe(topBefore);
  });

  it('blocks input while a cropped photo is being saved', async () => {
    const { services, addPhoto, openPage } = await startPublishing();
    const { page, draft } = await openPage();
    const [original, cropped] = [await addPhoto('original'), await addPhoto('cropped')];
    draft.setMedia([original]);
    // Keeps the save to the gallery pending until the test resolves it, so that the blocked state
    // can be observed.
    const savedPhoto = createDeferred<GalleryAsset>();
    const save = vi.spyOn(services.device.gallery, 'add').mockReturnValueOnce(savedPhoto.promise);
    const cropping = page.media.crop(original);
    // Read right after the unawaited call, so crop must put its page on top synchronously.
    const cropPage = navigator.top;
    navigator.close(cropPage, await services.device.files.add(cropped.file));
    // The code of the crop page loads first, which takes seconds on a busy machine.
    await vi.waitFor(() => expect(save).toHaveBeenCalled());
    expect(overlay.isBlocking).toBe(true);
    savedPhoto.resolve(cropped);
    await cropping;
    expect(draft.media).toEqual([cropped]);
  });

  it('opens the album with a tapped photo already selected, even if the photo is still loading', async () => {
    const { services, addPhoto, openPage } = await startPublishing();
    await services.store.setBool('permission_album', true);
    const { page } = await openPage();
    const photo = await addPhoto('a');
    const loadedPhoto = createDeferred<GalleryAsset>();
    vi.spyOn(services.device.gallery, 'find').mockReturnValueOnce(loadedPhoto.promise);
    // Awaiting this call would hang, because the photo it waits for is resolved only after the
    // album has been requested.
    void page.media.toggleAlbumAsset(photo);
    void page.media.pickFromAlbum();
    loadedPhoto.resolve(photo);
    await vi.waitFor(() => expect(navigator.top?.props.options).toMatchObject({ selected: [photo] }));
  });

  it('rejects a video from the strip of recent photos if the browser can’t compress videos', async () => {
    const { addPhoto, openPage } = await startPublishing();
    const { page, draft } = await openPage();
    const topBefore = navigator.top;
    await page.media.toggleAlbumAsset({ ...(await addPhoto('video')), kind: 'video' });
    expect(overlay.toast?.text).toBe(t('videosUnsupported'));
    expect(navigator.top).toBe(topBefore);
    expect(draft.media).toEqual([]);
  });

  it('doesn’t retry compressing an unreadable photo each time the user edits the text', async () => {
    const { services, addPhoto, openPage } = await startPublishing();
    const { draft } = await openPage();
    const photo = await addPhoto('a');
    const readFile = vi.spyOn(services.device.files, 'find').mockResolvedValue(undefined);
    draft.setMedia([photo]);
    // Each text changes draft.snapshot but leaves draft.files structurally equal, so the reaction
    // that starts the compressor must not run again.
    for (const text of ['h', 'he', 'hey']) {
      draft.input.reset(text);
      // Lets pending promise callbacks run without reaching the autosave delay of 1000 ms.
      await vi.advanceTimersByTimeAsync(0);
    }
    expect(readFile).toHaveBeenCalledOnce();
  });
});

describe('a user who is banned from publishing posts', () => {
  const bans = [{ banType: UserBanType.BAN_POST, isBan: true, reason: '广告' }];

  it('sees a ban notice when opening the publish page', async () => {
    const { openPage } = await startPublishing({ bans });
    const { close } = await openPage();
    await vi.waitFor(() => expect(isDialogOpen()).toBe(true));
    expect(close).not.toHaveBeenCalled();
    // Closing the notice lets closeIfBanned continue, and only then does it close the page.
    navigator.close(navigator.top);
    await vi.waitFor(() => expect(close).toHaveBeenCalled());
  });

  it('sees no ban notice after leaving the publish page', async () => {
    const { services } = await startPublishing({ bans });
    // Creates the controller by hand, because the test needs to abort the page's signal itself.
    const closing = new AbortController();
    const links = { close: vi.fn(), confirmLeave: async () => undefined };
    new PublishController(services, closing.signal, undefined, links).ready();
    // Aborts while the ban request from ready() is still unanswered, so closeIfBanned finds the
    // signal aborted and shows nothing.
    closing.abort();
    await vi.advanceTimersByTimeAsync(1000);
    expect(isDialogOpen()).toBe(false);
    expect(links.close).not.toHaveBeenCalled();
  });
});
