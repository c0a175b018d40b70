/*
 * Checks who can see a private album, when a page asks the server again, and when an access
 * request is sent. Most tests open a page with openTestHome and replace server.profile to simulate
 * a change by the owner, which the page notices only at its next visit. The last group runs the
 * app against AppWorld's backend instead, with one client acting as the owner. Toasts, open layers
 * and the mocked send function are shared by all tests, so the hooks reset them.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { Blacklist } from '@/api/schema/gen/sns/v1/sns_pb';
import { AlbumPermission } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { openController } from '@/app/navigation/testPage';
import { nextTimestamp } from '@/app/sync/logicalClock';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { t } from '@/app/texts/texts';
import { AlbumUnlockedContent, TextContent } from '@/im/contents';
import { sendWithErrorToast } from '@/im/service/sendWithErrorToast';
import { AppWorld, eventually } from '@/test/testWorld';
import { overlay } from '@/ui_kit/feedback/overlay';
import { ownAlbumOf } from '../album/OwnAlbum';
import type { HomeAlbum } from './HomeAlbum';
import { lockedAlbum, openTestHome, signedInUser, unlockedAlbum } from './openTestHome';
import { UserHomeController } from './UserHomeController';

// Vitest hoists this call above the imports, so HomeAlbum gets the mock too. The boolean it
// resolves to decides whether HomeAlbum stores the day of the request.
vi.mock('@/im/service/sendWithErrorToast', () => ({ sendWithErrorToast: vi.fn() }));
const sendRequest = vi.mocked(sendWithErrorToast);

beforeEach(() => {
  overlay.closeToast();
  // The reset also drops results queued with mockResolvedValueOnce, so the default success has to
  // be set again.
  sendRequest.mockReset().mockResolvedValue(true);
});
afterEach(() => {
  // The navigator outlives a test. A layer left open could become navigator.top in the next one,
  // which would then answer the wrong dialog.
  for (const layer of navigator.openLayers) navigator.close(layer);
});

describe('the signed-in user’s album', () => {
  it('shows new photos before the server has confirmed them', async () => {
    const { home, services } = await openTestHome({ userId: signedInUser.userId });
    ownAlbumOf(services).merge(['one.jpg'], nextTimestamp());
    // Not awaited, so the expectation runs before a server reply can arrive.
    void mutationQueueOf(services).mutate('albumPhoto', 'two.jpg', { from: '', to: 'ui/two.jpg' });
    expect(home.album.photos).toEqual(['one.jpg', 'ui/two.jpg']);
  });
});

describe('a request for access to an album', () => {
  async function requestAccess(album: HomeAlbum) {
    // Awaiting this at once would hang, because the promise settles only after the dialog on top
    // has been closed. The value passed to close is the visitor's answer.
    const requesting = album.requestAccess();
    navigator.close(navigator.top!, true);
    await requesting;
  }

  it('is sent only once per day', async () => {
    const { home } = await openTestHome();
    onTestFinished(() => void vi.useRealTimers());
    // Without fake timers, this changes only the date, so promises and timeouts still run
    // normally.
    vi.setSystemTime(new Date(2030, 0, 1, 12));
    await requestAccess(home.album);
    // Removes the first toast, so that the one found below must come from the second request. That
    // request sends nothing but still reports success.
    overlay.closeToast();
    await requestAccess(home.album);
    expect(sendRequest).toHaveBeenCalledOnce();
    expect(overlay.toast?.text).toBe(t('albumAccessRequested'));

    // The stored day is now 2030-1-1, which differs from 2030-1-2, so the request is sent again.
    vi.setSystemTime(new Date(2030, 0, 2, 12));
    await requestAccess(home.album);
    expect(sendRequest).toHaveBeenCalledTimes(2);
  });

  it('isn’t sent if the visitor cancels it', async () => {
    const { home } = await openTestHome();
    const requesting = home.album.requestAccess();
    navigator.close(navigator.top!, false);
    await requesting;
    expect(sendRequest).not.toHaveBeenCalled();
  });

  it('can be sent again if the first attempt failed', async () => {
    const { home } = await openTestHome();
    // Applies to the first send only. After a failure no day is stored and no toast appears, so
    // the second attempt on the same day gets through.
    sendRequest.mockResolvedValueOnce(false);
    await requestAccess(home.album);
    expect(overlay.toast).toBeUndefined();

    await requestAccess(home.album);
    expect(sendRequest).toHaveBeenCalledTimes(2);
    expect(overlay.toast?.text).toBe(t('albumAccessRequested'));
  });

  it('isn’t sent if the owner has already unlocked the album', async () => {
    const { home, server } = await openTestHome({ profile: lockedAlbum });
    server.profile = unlockedAlbum;
    const requesting = home.album.requestAccess();
    // requestAccess starts a visit while its dialog is open. The answer must wait for that visit,
    // because canView is checked only after the dialog closes.
    await expect.poll(() => home.album.canView).toBe(true);
    navigator.close(navigator.top!, true);
    await requesting;
    expect(sendRequest).not.toHaveBeenCalled();
    expect(overlay.toast).toBeUndefined();
  });
});

describe('another user’s album', () => {
  it('is unlocked as soon as its owner gives the visitor access', async () => {
    const { home, server, receive } = await openTestHome({ profile: lockedAlbum });
    // Set before the message arrives, because the message itself unlocks nothing: it only triggers
    // a visit that fetches this profile.
    server.profile = unlockedAlbum;
    receive(AlbumUnlockedContent.create());
    await expect.poll(() => home.album.canView).toBe(true);
  });

  it('is unlocked even if its owner gives access while the visitor is viewing a photo', async () => {
    const { home, server, receive, cover } = await openTestHome({ profile: lockedAlbum });
    // The viewer must be open before the page is covered. At that moment HomeAlbum looks for the
    // topmost page or viewer, and only a viewer lets it keep reacting to messages.
    void navigator.openLayer({ kind: 'viewer' });
    cover();
    server.profile = unlockedAlbum;
    receive(AlbumUnlockedContent.create());
    await expect.poll(() => home.album.canView).toBe(true);
  });

  it('is reloaded when the visitor returns to the profile', async () => {
    const { home, server, cover, uncover } = await openTestHome({ profile: lockedAlbum });
    expect(home.album.canView).toBe(false);
    cover();
    server.profile = unlockedAlbum;
    uncover();
    await expect.poll(() => home.album.canView).toBe(true);
  });

  // Each case sets one of the two flags that canView accepts for another user's album, so both
  // must be refreshed by the reload.
  it.each([
    ['the visitor', { albumPermission: true }],
    ['everybody', { openPrivateAlbum: true }],
  ])('can be locked again after it was unlocked for %s', async (_, access) => {
    const { home, server, cover, uncover } = await openTestHome({ profile: { ...lockedAlbum, ...access } });
    // Proves that the album starts unlocked; otherwise the wait for false could succeed without a
    // reload.
    expect(home.album.canView).toBe(true);
    cover();
    server.profile = lockedAlbum;
    uncover();
    await expect.poll(() => home.album.canView).toBe(false);
  });

  it('isn’t reloaded when its owner sends a message that doesn’t unlock the album', async () => {
    const { countVisits, receive } = await openTestHome({ profile: lockedAlbum });
    expect(await countVisits(() => receive(TextContent.create({ text: '早' })))).toBe(0);
  });

  it('isn’t reloaded while another page covers the profile', async () => {
    const { countVisits, receive, cover } = await openTestHome({ profile: lockedAlbum });
    cover();
    // The covered page ignores even an unlocking message, since it checks the access when the
    // visitor returns.
    expect(await countVisits(() => receive(AlbumUnlockedContent.create()))).toBe(0);
  });
});

describe('an unlocked album', () => {
  /** Opens the page of a user who has given the visitor access to their private album. */
  async function openUnlockedAlbum() {
    const world = await AppWorld.start();
    // Registered right after the start, so the world ends even if a later step of the setup fails.
    onTestFinished(() => world.end());
    const [albumOwner, visitor] = [world.person('本'), world.person('安')];
    world.backend.users.patchProfile(albumOwner.id, { privateAlbum: ['seed/photos/dahlia.jpg'] });
    const permissions = world.client(AlbumPermission, albumOwner);
    await permissions.addAllowedUser({ allowedUserId: visitor.id });
    const { services, im } = await world.startApp(visitor);
    const { controller: home } = openController(
      () => new UserHomeController(services, { userId: albumOwner.id }),
    );
    // Waits for the access to take effect, so that a later wait for false can't pass on the
    // initial state. The spy below is created afterwards and sees only later visits.
    await eventually(() => expect(home.album.canView).toBe(true));
    return {
      album: home.album,
      /** The owner sees each recorded visit, so locking the album must not cause one. */
      recordVisit: vi.spyOn(world.backend.visits, 'record'),
      endAccess: () => permissions.deleteAllowedUser({ allowedUserId: visitor.id }),
      blockVisitor: () => world.client(Blacklist, albumOwner).add({ sourceId: visitor.id }),
      disconnect: () => im.connection.disconnect(),
      reconnect: () => im.ensureStarted(),
    };
  }

  it('is locked when its owner ends the visitor’s access', async () => {
    const { album, recordVisit, endAccess } = await openUnlockedAlbum();
    await endAccess();
    await eventually(() => expect(album.canView).toBe(false));
    // Checked after the lock has taken effect, because an earlier check could miss a visit made on
    // the way.
    expect(recordVisit).not.toHaveBeenCalled();
  });

  it('is locked when its owner blocks the visitor', async () => {
    const { album, recordVisit, blockVisitor } = await openUnlockedAlbum();
    await blockVisitor();
    await eventually(() => expect(album.canView).toBe(false));
    expect(recordVisit).not.toHaveBeenCalled();
  });

  it('is locked if the owner ended the access while the visitor was offline', async () => {
    const { album, recordVisit, endAccess, disconnect, reconnect } = await openUnlockedAlbum();
    await disconnect();
    // Happens between disconnecting and reconnecting, so the page has to learn of the change after
    // the connection is back.
    await endAccess();
    await reconnect();
    await eventually(() => expect(album.canView).toBe(false));
    expect(recordVisit).not.toHaveBeenCalled();
  });
});
