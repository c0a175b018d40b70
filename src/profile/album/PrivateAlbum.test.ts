/*
 * Exercises the private album end to end against a test server, with only the image upload mocked.
 * Each test adds, retries, removes or merges photos and then compares two views: the tiles in
 * `album.photos` and the album lists collected in `albums`, whose last entry is the latest save. A
 * restart or a change of account is simulated by replacing the session with a new `SessionScope`,
 * after which `privateAlbumOf` builds a fresh album from stored data.
 * `submissionsOf(services).resume` then continues the uploads left over from before.
 */
import { Code, ConnectError } from '@connectrpc/connect';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { SessionScope } from '@/app/session/SessionScope';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { submissionsOf } from '@/app/sync/Submissions';
import { uploadImage } from '@/media/upload/uploadImage';
import { overlay } from '@/ui_kit/feedback/overlay';
import { serverProfile, startTestEditor } from '../edit/startTestEditor';
import { albumPhotoSubmission, privateAlbumOf } from './PrivateAlbum';

// Vitest hoists this call above the imports, so `PrivateAlbum` also gets the mock.
vi.mock('@/media/upload/uploadImage', () => ({ uploadImage: vi.fn() }));

beforeEach(() => {
  // The reset also clears recorded calls, which `addOffline` needs when it expects that no upload
  // was attempted.
  vi.mocked(uploadImage).mockReset().mockResolvedValue('quon-audit-test/ui/new.jpg');
});

it('keeps all other album photos if one can’t be uploaded or another device has added one', async () => {
  const { services, albums, server } = await startTestEditor();
  const album = privateAlbumOf(services);
  const [first, second] = serverProfile.privateAlbum as [string, string];
  const added = 'quon-audit-test/ui/new.jpg';
  const { path } = await services.device.files.add(new Blob(['one']));
  const shownPictures = () => album.photos.map(({ picture }) => picture);
  album.merge([`${first}?signed=1`], FROM_CACHE);
  // A message is needed, because the user may have left the album's page.
  for (const error of [new ConnectError('', Code.Unavailable), new Error('Connection lost')]) {
    // Without this, the second pass could succeed on the toast left by the first. That pass also
    // takes another path: the failed tile still exists, so `add` hands over to `retry`.
    overlay.closeToast();
    vi.mocked(uploadImage).mockRejectedValue(error);
    await album.add(path);
    expect(album.photos.at(-1)).toEqual({ picture: path, hasFailed: true });
    expect(overlay.toast?.text).toBe('照片未能存入隐私相册，请在相册中重试');
  }
  vi.mocked(uploadImage).mockResolvedValue(added);
  // The first photo now has a new signature, but the next line removes it by its old address. This
  // works because `remove` compares photo keys instead of addresses.
  album.merge([`${first}?signed=2`, second], nextTimestamp());
  await album.remove(`${first}?signed=1`);
  expect(albums.at(-1)!.privateAlbum).toEqual([second]);

  // Taken before the retry, so that the response merged below counts as older than the added
  // photo. Although that response lacks the photo, the tile must stay, still showing the local
  // path.
  const requestedAt = nextTimestamp();
  await album.retry(path);
  expect(albums.at(-1)!.privateAlbum).toEqual([second, added]);
  album.merge([second], requestedAt);
  expect(shownPictures()).toEqual([second, path]);
  // This response is newer and contains the photo, so the confirmed entry replaces the local tile,
  // and its picture changes from the local path to the server's.
  album.merge([second, added], nextTimestamp());
  // After the refusal, the removed photo must return to index 0, not to the end.
  server.refusesUpdates = true;
  await album.remove(second);
  expect(shownPictures()).toEqual([second, added]);
});

it('does not add an album photo that the user removes during its upload', async () => {
  const { services, albums } = await startTestEditor();
  const album = privateAlbumOf(services);
  const { path } = await services.device.files.add(new Blob(['one']));
  // Not awaited, so that the removal happens during the upload. `add` inserts the tile before its
  // first await, so `remove` already finds it.
  const adding = album.add(path);
  await album.remove(path);
  await adding;
  expect([album.photos, albums]).toEqual([[], []]);
});

/** Adds a photo offline and restarts the app, which then shows the photo as pending. */
async function addOffline() {
  const { services, albums, server } = await startTestEditor();
  const { path } = await services.device.files.add(new Blob(['one']));
  const restart = () => {
    // The new album starts with the stored list of photos that have no server path yet.
    services.currentUser.session = new SessionScope();
    return privateAlbumOf(services);
  };
  overlay.closeToast();
  server.isUnreachable = true;
  // Awaiting this would hang, because the submission waits until the server is reachable.
  void privateAlbumOf(services).add(path);
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect([overlay.toast, vi.mocked(uploadImage).mock.calls]).toEqual([undefined, []]);
  // `hasFailed` is derived from whether the submission is still pending, so a waiting photo isn't
  // shown as failed.
  expect(restart().photos).toEqual([{ picture: path, hasFailed: false }]);
  server.isUnreachable = false;
  return { services, albums, path, restart };
}

it('uploads an album photo that was added offline when the connection returns, even after a restart', async () => {
  const { services, albums, restart } = await addOffline();
  await submissionsOf(services).resume([albumPhotoSubmission]);
  // The two photos of the server profile plus the new one.
  expect(albums.at(-1)?.privateAlbum).toHaveLength(3);
  // Once the photo has a server path, it leaves the stored list, and nothing has been merged into
  // the restarted album.
  expect(restart().photos).toEqual([]);
});

it.each([
  ['can’t be uploaded', () => vi.mocked(uploadImage).mockRejectedValueOnce(new Error('Connection lost'))],
  ['was added days ago', () => vi.setSystemTime(Date.now() + 2 * 24 * 60 * 60_000)],
])('shows a message and offers a retry if an album photo from an earlier run %s', async (_, causeFailure) => {
  // Only the date is faked, because `addOffline` relies on a real `setTimeout`.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const { services, albums, path, restart } = await addOffline();
  causeFailure();
  await submissionsOf(services).resume([albumPhotoSubmission]);
  expect([albums, overlay.toast?.text]).toEqual([[], '照片未能存入隐私相册，请在相册中重试']);
  const album = restart();
  // The submission is no longer pending, so the rebuilt album marks the photo as failed. The retry
  // then succeeds, since the mock is back to its default result.
  expect(album.photos).toEqual([{ picture: path, hasFailed: true }]);
  await album.retry(path);
  expect(albums.at(-1)?.privateAlbum).toHaveLength(3);
});

it('completes the upload of an album photo at the next start if the app was closed during it', async () => {
  const { services, albums } = await startTestEditor();
  const { path } = await services.device.files.add(new Blob(['one']));
  // An upload that never settles stands for the app being closed in the middle of it. Only the
  // first call hangs, so the resumed one can finish.
  vi.mocked(uploadImage).mockReturnValueOnce(new Promise(() => {}));
  void privateAlbumOf(services).add(path);
  await vi.waitFor(() => expect(uploadImage).toHaveBeenCalled());
  services.currentUser.session = new SessionScope();
  await submissionsOf(services).resume([albumPhotoSubmission]);
  await vi.waitFor(() => expect(albums.at(-1)?.privateAlbum).toHaveLength(3));
  expect(submissionsOf(services).hasPending).toBe(false);
});

it('does not add a photo to the next account’s album if the user logs out during its upload', async () => {
  const { services, albums } = await startTestEditor();
  const { path } = await services.device.files.add(new Blob(['one']));
  // The session is replaced before the upload returns its path, so the result arrives when another
  // session is current.
  vi.mocked(uploadImage).mockImplementationOnce(async () => {
    await services.currentUser.session.end(services.reportError);
    services.currentUser.session = new SessionScope();
    return 'quon-audit-test/ui/new.jpg';
  });
  await privateAlbumOf(services).add(path);
  // Sends whatever is queued. Otherwise `albums` could be empty merely because a wrong change
  // hadn't been sent yet.
  await mutationQueueOf(services).flush();
  expect(albums).toEqual([]);
});

it('adds a photo to the album only once, even after a restart, until the user removes it', async () => {
  const { services, albums } = await startTestEditor();
  const album = privateAlbumOf(services);
  album.merge(serverProfile.privateAlbum, FROM_CACHE);
  const { path } = await services.device.files.add(new Blob(['one']));
  // The second call finds the tile that the first has just inserted and starts no upload.
  await Promise.all([album.add(path), album.add(path)]);
  // With a different server path, a mistaken second upload would show up as a fourth photo.
  vi.mocked(uploadImage).mockResolvedValue('quon-audit-test/ui/newer.jpg');
  await album.add(path);
  expect(album.photos).toHaveLength(3);

  services.currentUser.session = new SessionScope();
  const restarted = privateAlbumOf(services);
  const photos = albums.at(-1)!.privateAlbum;
  // The tiles now have server addresses as pictures, so only the stored origins can link the new
  // photo to the local file.
  restarted.merge(photos, nextTimestamp());
  await restarted.add(path);
  expect(restarted.photos).toHaveLength(3);
  await restarted.remove(photos.at(-1)!);
  expect(albums.at(-1)!.privateAlbum).toEqual(serverProfile.privateAlbum);
  // The origin is still stored, but no photo in the album matches it any more, so the file is
  // uploaded again.
  await restarted.add(path);
  expect(restarted.photos).toHaveLength(3);
});

it('hides a removed album photo at the next start, even if the cached profile still contains it', async () => {
  const { services } = await startTestEditor();
  const [first, second] = serverProfile.privateAlbum as [string, string];
  privateAlbumOf(services).merge(serverProfile.privateAlbum, FROM_CACHE);
  await privateAlbumOf(services).remove(first);
  services.currentUser.session = new SessionScope();
  // The signature differs from that of the removed photo, so the removal must be remembered by
  // photo key, beyond the session.
  privateAlbumOf(services).merge([`${first}?signed=0`, second], FROM_CACHE);
  expect(privateAlbumOf(services).photos.map(({ picture }) => picture)).toEqual([second]);
});
