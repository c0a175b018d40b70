/*
 * Tests how `OwnAlbum` adds, retries, merges and removes photos, with a mocked upload and a test
 * server that can refuse updates or be unreachable. The tests compare what the user sees,
 * `album.photos`, with what has been saved, the last entry of `albums`. A restart is a new session
 * on the same services, after which `resumeUploads` continues pending uploads. The logical times
 * passed to `merge` decide whether the server's list or the user's own change wins.
 */
import { Code, ConnectError } from '@connectrpc/connect';
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import type { Services } from '@/app/services';
import { SessionScope } from '@/app/session/SessionScope';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { submissionsOf } from '@/app/sync/Submissions';
import { t } from '@/app/texts/texts';
import { uploadImage } from '@/media/upload/uploadImage';
import { overlay } from '@/ui_kit/feedback/overlay';
import { serverProfile, startTestEditor } from '../edit/startTestEditor';
import { albumPhotoSubmission, type OwnAlbum, ownAlbumOf } from './OwnAlbum';

// Vitest moves this call above the imports, so `OwnAlbum` gets the mock too. The factory therefore
// can't use constants such as `uploadedPath`, and `beforeEach` sets the result.
vi.mock('@/media/upload/uploadImage', () => ({ uploadImage: vi.fn() }));
const upload = vi.mocked(uploadImage);

const uploadedPath = 'quon-audit-test/ui/new.jpg';
/**
 * Many expectations list the whole album, so the server's profile must contain exactly these two
 * photos.
 */
const [first, second] = serverProfile.privateAlbum as [string, string];

// The toast and the mock are shared by all tests here. The reset also drops one-time results that
// a test has left unused.
beforeEach(() => {
  overlay.closeToast();
  upload.mockReset().mockResolvedValue(uploadedPath);
});

/** Starts the app with a photo on the phone. `path` is its path. */
async function startWithPhoto() {
  // Nothing is merged yet, so `album.photos` starts empty although the server's album has two
  // photos. Tests that need those on screen call `merge` first.
  const app = await startTestEditor();
  const { path } = await app.services.device.files.add(new Blob(['photo']));
  return { ...app, path, album: ownAlbumOf(app.services) };
}

/** Simulates a restart of the app with a new session, and returns the new session's album. */
function restart(services: Services): OwnAlbum {
  // `ownAlbumOf` keeps one album per session, so a new session gets a new `OwnAlbum`, which reads
  // the stored list of photos that weren't uploaded.
  services.currentUser.session = new SessionScope();
  return ownAlbumOf(services);
}

/** Completes the uploads of earlier runs, as the app does when it starts. */
const resumeUploads = (services: Services) => submissionsOf(services).resume([albumPhotoSubmission]);

/**
 * A photo added in this session keeps its path on the phone as `picture`, even after the upload.
 * That is why some tests expect `path` and others `uploadedPath`.
 */
const shownPictures = (album: OwnAlbum) => album.photos.map(({ picture }) => picture);

describe('adding a photo to the private album', () => {
  // Even `Unavailable` counts as a failure here, because waiting for a connection is over before
  // `uploadImage` is called.
  it.each([
    ['the server can’t be reached', new ConnectError('', Code.Unavailable)],
    ['the upload is interrupted', new Error('Connection lost')],
  ])('shows a message and offers a retry if %s', async (_, error) => {
    const { album, path } = await startWithPhoto();
    upload.mockRejectedValue(error);
    await album.add(path);
    expect(album.photos).toEqual([{ picture: path, hasFailed: true }]);
    // The app shows a message, because the user may have left the album's page.
    expect(overlay.toast?.text).toBe(t('albumPhotoNotSaved'));
  });

  it('offers a retry if the server refuses the uploaded photo', async () => {
    const { album, path, server } = await startWithPhoto();
    server.refusesUpdates = true;
    await album.add(path);
    // `onUploaded` has set `serverPath` back to undefined. `toEqual` ignores such a property, but
    // `toStrictEqual` wouldn't.
    expect(album.photos).toEqual([{ picture: path, hasFailed: true }]);
  });

  it('is retried if the user chooses the same photo again after a failure', async () => {
    const { album, albums, path } = await startWithPhoto();
    upload.mockRejectedValueOnce(new Error('Connection lost'));
    await album.add(path);
    // Not awaited, because the next line checks the state during the retry. `add` clears
    // `hasFailed` before it first waits.
    const adding = album.add(path);
    expect(album.photos).toEqual([{ picture: path, hasFailed: false }]);
    await adding;
    expect(albums.at(-1)?.privateAlbum).toEqual([first, second, uploadedPath]);
  });

  it('can still be retried after the album has been reloaded', async () => {
    const { album, albums, path } = await startWithPhoto();
    upload.mockRejectedValueOnce(new Error('Connection lost'));
    await album.add(path);
    album.merge([first, second], nextTimestamp());
    await album.retry(path);
    expect(albums.at(-1)?.privateAlbum).toEqual([first, second, uploadedPath]);
  });

  it('shows the photo only once after the album has been reloaded', async () => {
    const { album, path } = await startWithPhoto();
    await album.add(path);
    // The request is newer than the addition, so the server's list decides. Its entry replaces the
    // local one with the same key, and `picture` changes from `path` to `uploadedPath`.
    album.merge([first, second, uploadedPath], nextTimestamp());
    expect(shownPictures(album)).toEqual([first, second, uploadedPath]);
  });

  it('doesn’t remove photos that were added on another device', async () => {
    const { album, albums, path } = await startWithPhoto();
    album.merge([first], FROM_CACHE);
    album.merge([first, second], nextTimestamp());
    // Each change concerns a single photo. Saving the whole list as first loaded, without
    // `second`, would have lost the other device's photo.
    await album.remove(first);
    expect(albums.at(-1)?.privateAlbum).toEqual([second]);
    await album.add(path);
    expect(albums.at(-1)?.privateAlbum).toEqual([second, uploadedPath]);
  });

  it('isn’t undone by an outdated response from the server', async () => {
    const { album, path } = await startWithPhoto();
    // Taken before `add`, so the addition is newer than the response and survives the merge,
    // although the response lacks the photo.
    const requestedAt = nextTimestamp();
    await album.add(path);
    album.merge([first], requestedAt);
    expect(shownPictures(album)).toEqual([first, path]);
  });

  it('is canceled if the user removes the photo during its upload', async () => {
    const { services, album, albums, path } = await startWithPhoto();
    const adding = album.add(path);
    await album.remove(path);
    expect(submissionsOf(services).hasPending).toBe(false);
    // Only once `add` has finished can the empty lists show that a late upload result changes
    // nothing.
    await adding;
    expect(album.photos).toEqual([]);
    expect(albums).toEqual([]);
  });

  it('is canceled if the user logs out during the upload', async () => {
    const { services, album, albums, path } = await startWithPhoto();
    upload.mockImplementationOnce(async () => {
      await services.currentUser.session.end(services.reportError);
      services.currentUser.session = new SessionScope();
      return uploadedPath;
    });
    await album.add(path);
    await mutationQueueOf(services).flush();
    expect(albums).toEqual([]);
  });

  it('continues at the next start if the app was closed during the upload', async () => {
    const { services, album, albums, path } = await startWithPhoto();
    // This upload never ends, like one cut off by closing the app. It applies to one call, so the
    // upload after the restart succeeds.
    upload.mockReturnValueOnce(new Promise(() => {}));
    void album.add(path);
    await vi.waitFor(() => expect(upload).toHaveBeenCalled());
    restart(services);
    await resumeUploads(services);
    await vi.waitFor(() => expect(albums.at(-1)?.privateAlbum).toEqual([first, second, uploadedPath]));
    expect(submissionsOf(services).hasPending).toBe(false);
  });
});

describe('a photo that was added offline', () => {
  /** Adds a photo offline and restarts the app. Then the server can be reached again. */
  async function addOffline() {
    const { services, album, albums, path, server } = await startWithPhoto();
    server.isUnreachable = true;
    // Not awaited, because `add` doesn't finish while the server is unreachable.
    void album.add(path);
    await vi.waitFor(() => expect(server.failedRequests).toBeGreaterThan(0));
    expect(upload).not.toHaveBeenCalled();
    expect(overlay.toast).toBeUndefined();
    // Waiting for a connection isn't a failure: the submission is still pending after the restart,
    // so the new album shows no retry button.
    expect(restart(services).photos).toEqual([{ picture: path, hasFailed: false }]);
    server.isUnreachable = false;
    return { services, albums, path };
  }

  it('is uploaded when the connection returns, even after a restart', async () => {
    const { services, albums } = await addOffline();
    await resumeUploads(services);
    expect(albums.at(-1)?.privateAlbum).toEqual([first, second, uploadedPath]);
    // The photo now has a `serverPath`, so it has left the stored list, and a new album starts
    // empty until a merge.
    expect(restart(services).photos).toEqual([]);
  });

  it('isn’t uploaded for another user who logs in before the connection returns', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    const { services, album, path, server } = await startWithPhoto();
    server.isUnreachable = true;
    const adding = album.add(path);
    await vi.waitFor(() => expect(server.failedRequests).toBeGreaterThan(0));
    // `send` took the first session's signal before it began to wait, so it stops at
    // `throwIfAborted` once the server can be reached.
    await services.currentUser.setToken('another user');
    server.isUnreachable = false;
    await vi.advanceTimersByTimeAsync(15_000);
    await adding;
    expect(upload).not.toHaveBeenCalled();
  });

  it.each([
    ['its upload fails', () => upload.mockRejectedValueOnce(new Error('Connection lost'))],
    ['it was added two days ago', () => vi.setSystemTime(Date.now() + 2 * 24 * 60 * 60_000)],
  ])('stays in the album with a retry button if %s', async (_, causeFailure) => {
    // Only `Date` is faked, so the second case can jump two days ahead while timers still run
    // normally.
    vi.useFakeTimers({ toFake: ['Date'] });
    onTestFinished(() => void vi.useRealTimers());
    const { services, albums, path } = await addOffline();
    causeFailure();
    await resumeUploads(services);
    expect(albums).toEqual([]);
    expect(overlay.toast?.text).toBe(t('albumPhotoNotSaved'));

    const album = restart(services);
    // The stored picture no longer has a pending submission, which is how the new album knows that
    // it has failed.
    expect(album.photos).toEqual([{ picture: path, hasFailed: true }]);
    await album.retry(path);
    expect(albums.at(-1)?.privateAlbum).toEqual([first, second, uploadedPath]);
  });
});

describe('a photo that is already in the private album', () => {
  async function addTwoTimes() {
    const app = await startWithPhoto();
    app.album.merge(serverProfile.privateAlbum, FROM_CACHE);
    // The first call shows the photo before it waits, so the second call finds it and returns
    // without another upload.
    await Promise.all([app.album.add(app.path), app.album.add(app.path)]);
    // Another upload of the same photo would get a new path.
    upload.mockResolvedValue('quon-audit-test/ui/newer.jpg');
    return app;
  }

  it('can’t be added a second time', async () => {
    const { album, path } = await addTwoTimes();
    await album.add(path);
    expect(shownPictures(album)).toEqual([first, second, path]);
  });

  it('can’t be added a second time, even after a restart', async () => {
    const { services, albums, path } = await addTwoTimes();
    const album = restart(services);
    album.merge(albums.at(-1)!.privateAlbum, nextTimestamp());
    // After the merge, `picture` is `uploadedPath`, so only the recorded origin connects the photo
    // with `path`.
    await album.add(path);
    expect(shownPictures(album)).toEqual([first, second, uploadedPath]);

    await album.remove(uploadedPath);
    expect(albums.at(-1)?.privateAlbum).toEqual([first, second]);
    // The origin blocks a photo only while the album contains it, so it can be added again after
    // its removal.
    await album.add(path);
    expect(shownPictures(album)).toEqual([first, second, path]);
  });
});

describe('a photo that the user removes from the private album', () => {
  it('disappears even if the signature in its URL has changed', async () => {
    const { album, albums } = await startWithPhoto();
    // The two signatures differ on purpose: the photo is found by its key, not by its full URL.
    album.merge([`${first}?signed=2`, second], nextTimestamp());
    await album.remove(`${first}?signed=1`);
    expect(albums.at(-1)?.privateAlbum).toEqual([second]);
  });

  it('reappears if the server rejects the removal', async () => {
    const { album, server } = await startWithPhoto();
    album.merge([first, second], nextTimestamp());
    server.refusesUpdates = true;
    await album.remove(first);
    // The order matters too: `first` returns to its old index 0 and isn't appended after `second`.
    expect(shownPictures(album)).toEqual([first, second]);
  });

  it('stays removed after a restart, even if the cached profile still contains the photo', async () => {
    const { services, album } = await startWithPhoto();
    album.merge(serverProfile.privateAlbum, FROM_CACHE);
    await album.remove(first);
    const restarted = restart(services);
    // The removal counts as newer than anything from the cache, and is found by key despite the
    // added signature.
    restarted.merge([`${first}?signed=0`, second], FROM_CACHE);
    expect(shownPictures(restarted)).toEqual([second]);
  });
});
