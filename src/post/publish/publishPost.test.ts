/*
 * Follows a post from the publish page to the fake server and checks what remains on the phone
 * when a step fails. The failures cover uploads, a refusal, a missing answer, full storage, a
 * logout and a compressor that doesn't load. Tests set `server.error` to choose the server's
 * answer, release uploads one by one through `nextUpload`, and advance a fake clock to reach the
 * second attempt. Many then open another page or resume the submission, which shows whether the
 * draft has survived and whether a post would be sent twice.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { createDeferred } from '@/app/createDeferred';
import { navigator } from '@/app/navigation/Navigator';
import type { Services } from '@/app/services';
import { submissionsOf } from '@/app/sync/Submissions';
import type { GalleryAsset } from '@/device/gallery';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { nextUpload, uploads } from '@/media/upload/fakeUploads';
import { overlay } from '@/ui_kit/feedback/overlay';
import { PostDraft } from './PostDraft';
import { postDraftsOf } from './PostDrafts';
import { postSubmission } from './postSubmission';
import { publishProgress } from './publishProgress';
import {
  addTrimmedVideo,
  fillStorage,
  refusal,
  setUpPublishTests,
  startPublishing,
  unavailable,
  waitUntilIdle,
} from './testPublishing';

// Vitest moves `vi.mock` above the imports, so the factory loads the fakes with a dynamic import
// instead of using a name imported at the top.
vi.mock('@/device/pictures/pictures', () => import('./fakePictures'));
vi.mock('@/device/pictures/inspectVideo', () => import('./fakePictures'));

setUpPublishTests();

const PUBLISHED = '发布成功！';
const SAVED_AS_DRAFT = '内容已存为草稿';
const STORAGE_IS_FULL = '手机存储空间不足，请清理后重试';

describe('publishing a post', () => {
  it('uploads the photos first, and then sends the text, location and settings', async () => {
    const { server, addPhoto, openPage } = await startPublishing();
    const { page, draft, close } = await openPage();
    draft.input.reset('银河 ');
    draft.setMedia([await addPhoto('a'), await addPhoto('b')]);
    await page.submit();
    // The page closes before any upload has been answered, so the user doesn't wait for the
    // photos.
    expect(close).toHaveBeenCalled();
    (await nextUpload()).respond(200);
    (await nextUpload()).respond(200);
    await vi.waitFor(() => expect(server.published).toHaveLength(1));
    const [post] = server.published;
    expect(post).toMatchObject({ content: '银河', lat: 31.2, freeDownload: true });
    expect(post!.images).toMatchObject([
      { url: expect.stringMatching(/^quon-audit-test\/pi\//), width: 3000, height: 4000 },
      { url: expect.stringMatching(/^quon-audit-test\/pi\//) },
    ]);
    expect(post!.images[0]!.url).not.toBe(post!.images[1]!.url);
  });

  it('adds the new post to the lists of posts, and deletes the draft', async () => {
    const { services, openPage } = await startPublishing();
    const { page, draft } = await openPage();
    draft.input.reset('银河');
    await page.submit();
    await vi.waitFor(() => expect(postStoreOf(services).published).toEqual([{ postId: 99, placeId: 0 }]));
    expect((await openPage()).draft.isEmpty).toBe(true);
  });

  it('includes a photo that is still loading when the user taps "Publish"', async () => {
    const { services, server, addPhoto, openPage } = await startPublishing();
    const { page, draft } = await openPage();
    const photo = await addPhoto('a');
    draft.input.reset('hello');
    const loadedPhoto = createDeferred<GalleryAsset>();
    // Only the next lookup is held back. Later calls of `find` reach the real method again.
    vi.spyOn(services.device.gallery, 'find').mockReturnValueOnce(loadedPhoto.promise);
    void page.media.toggleAlbumAsset(photo);
    const submitted = page.submit();
    // Leaves a second in which a `submit` that ignored the pending photo would send the post
    // without it.
    await vi.advanceTimersByTimeAsync(1000);
    loadedPhoto.resolve(photo);
    await submitted;
    (await nextUpload()).respond(200);
    await vi.waitFor(() => expect(server.published[0]?.images).toHaveLength(1));
  });

  it('works even if the phone has no space to save a draft', async () => {
    const { services, server, openPage } = await startPublishing();
    const { page, draft, close, leave } = await openPage({ leaveChoice: 'save' });
    draft.input.reset('没地方了');
    fillStorage(services);
    // The user chooses to save, which fails, so the page stays open and can still submit the post
    // below.
    await leave();
    expect(close).not.toHaveBeenCalled();
    expect(overlay.toast?.text).toBe(STORAGE_IS_FULL);
    await page.submit();
    await vi.waitFor(() => expect(server.published).toHaveLength(1));
  });

  it('is allowed even if a mentioned user’s nickname contains a forbidden word', async () => {
    const { server, openPage } = await startPublishing();
    const { page, draft } = await openPage();
    draft.input.addMention({ nickname: 'Subway12', userId: 8 });
    await page.submit();
    await vi.waitFor(() => expect(server.published).toMatchObject([{ mentions: { Subway12: 8 } }]));
  });
});

describe('a post whose upload fails', () => {
  it('is published if a second attempt a few seconds later succeeds', async () => {
    const { server, addPhoto, openPage } = await startPublishing();
    const { page, draft } = await openPage();
    draft.setMedia([await addPhoto('a')]);
    await page.submit();
    (await nextUpload()).failConnection();
    await vi.advanceTimersByTimeAsync(1000);
    // The queue is still empty after one second, but the next upload is there after two. A retry
    // without a delay would probably fail for the same reason as the first attempt.
    expect(uploads).toEqual([]);
    await vi.advanceTimersByTimeAsync(1000);
    (await nextUpload()).respond(200);
    await vi.waitFor(() => expect(server.published).toHaveLength(1));
  });

  it('is saved as a draft if the second attempt also fails', async () => {
    const { server, addPhoto, openPage } = await startPublishing();
    const { page, draft } = await openPage();
    draft.setMedia([await addPhoto('a'), await addPhoto('b')]);
    await page.submit();
    (await nextUpload()).respond(200);
    (await nextUpload()).respond(503);
    // The photo has failed once and is tried again, so the post still counts as being published.
    expect(publishProgress.isActive).toBe(true);
    (await nextUpload()).respond(503);
    await waitUntilIdle();
    expect(overlay.toast?.text).toContain('草稿');

    const reopened = await openPage();
    expect(reopened.draft.media).toHaveLength(2);
    await reopened.page.submit();
    // Only the second photo is uploaded again. The first arrived before the failure, and the draft
    // has kept its path on the server.
    (await nextUpload()).respond(200);
    await vi.waitFor(() => expect(server.published[0]?.images).toHaveLength(2));
    expect(uploads).toEqual([]);
  });

  it('causes a "storage full" error if the phone has no space to save the post as a draft', async () => {
    const { services, addPhoto, openPage } = await startPublishing();
    const { page, draft } = await openPage();
    draft.setMedia([await addPhoto('a')]);
    fillStorage(services);
    await page.submit();
    (await nextUpload()).respond(503);
    (await nextUpload()).respond(503);
    await waitUntilIdle();
    // The message names the failed publication as well as the full storage, so the user isn't told
    // that a draft exists.
    expect(overlay.toast?.text).toBe(`发布失败：${STORAGE_IS_FULL}`);
  });
});

it('a post that the server rejects is saved as a draft with its photos in order', async () => {
  const { server, addPhoto, openPage } = await startPublishing();
  const { page, draft } = await openPage();
  const [first, second, third] = [await addPhoto('a'), await addPhoto('b'), await addPhoto('c')];
  draft.setMedia([first, second, third]);
  // Puts the third photo first, so that the order differs from the one in which the photos were
  // added.
  draft.movePhoto(2, 0);
  server.error = refusal;
  await page.submit();
  // The server judges the post only after its photos have arrived, so all three uploads must
  // succeed before the refusal can happen.
  for (let photo = 1; photo <= 3; photo++) (await nextUpload()).respond(200);
  await waitUntilIdle();
  expect(overlay.toast?.text).toContain(refusal.rawMessage);

  server.error = undefined;
  const reopened = await openPage();
  expect(reopened.draft.media.map(({ path }) => path)).toEqual([third.path, first.path, second.path]);
  // Needs no uploads, because the photos of the refused post are already on the server.
  await reopened.page.submit();
  await vi.waitFor(() => expect(server.published[0]?.images).toHaveLength(3));
});

describe('a new post that gets no answer from the server', () => {
  // Submits a post while the server is unavailable and returns when the first toast appears. The
  // server works again afterwards, so the caller can test what happens next.
  async function publishWithoutAnswer({ isStorageFull = false } = {}) {
    const { services, server, openPage } = await startPublishing();
    const { page, draft } = await openPage();
    draft.input.reset('hello');
    // The storage is filled only after the page has opened, so the failure concerns the saving of
    // this post.
    if (isStorageFull) fillStorage(services);
    server.error = unavailable;
    await page.submit();
    await vi.waitFor(() => expect(overlay.toast).toBeDefined());
    server.error = undefined;
    return { services, server, openPage };
  }

  it('is saved as a draft', async () => {
    const { openPage } = await publishWithoutAnswer();
    expect(overlay.toast?.text).toBe(SAVED_AS_DRAFT);
    expect((await openPage()).draft.input.text).toBe('hello');
  });

  it('causes a "storage full" error if the phone has no space to save the post as a draft', async () => {
    await publishWithoutAnswer({ isStorageFull: true });
    expect(overlay.toast?.text).toBe(STORAGE_IS_FULL);
  });

  it('isn’t published twice if the user submits the saved draft', async () => {
    const { services, server, openPage } = await publishWithoutAnswer();
    const { page, draft, close } = await openPage();
    server.ownPosts.push({ postId: 98, content: 'hello', releaseTime: '刚刚', freeDownload: true });
    // The page only keeps the text of a published post if the user is editing it.
    draft.input.append('!');
    // Not awaited until the clock has advanced, because the search for the published post may wait
    // for fake timers.
    const checked = submissionsOf(services).resume([postSubmission]);
    await vi.advanceTimersByTimeAsync(900);
    await checked;
    // The app has found the published post and has shown a toast. Close it, because `submit` must show the
    // same toast again.
    overlay.closeToast();
    // Restores the text "hello", which is what the server has. The draft and the published post
    // are the same again, so submitting must not send a second one.
    draft.input.deleteBackward();
    await page.submit();
    await vi.waitFor(() => expect(overlay.toast?.text).toBe(PUBLISHED));
    expect(close).toHaveBeenCalledOnce();
    expect(server.published).toEqual([]);
  });

  it('is shown in a dialog if it was published, even if the user edits the draft during the search', async () => {
    const { services, server } = await publishWithoutAnswer();
    server.ownPosts.push({ postId: 98, content: 'hello', releaseTime: '刚刚' });
    const drafts = postDraftsOf(services);
    const draft = drafts.latest!;
    // Not awaited, so the edit below is saved while the search is running. `findExisting` reads
    // the draft again after the search and compares "hello", which was sent, with "hello!". They
    // differ, so it shows the dialog.
    void postSubmission.findExisting(services, draft.id, draft.id);
    await drafts.save({ ...draft, text: 'hello!' });
    await vi.waitFor(() => expect(navigator.top?.kind).toBe('dialog'));
  });
});

describe('a new post that is still being sent when the user logs out', () => {
  // Ends the session while a photo is being uploaded, and lets that upload fail only afterwards.
  async function logOutDuringUpload() {
    const { services, server, addPhoto, openPage } = await startPublishing();
    const { page, draft } = await openPage();
    draft.input.reset('晚安');
    draft.setMedia([await addPhoto('a')]);
    await page.submit();
    const upload = await nextUpload();
    await services.currentUser.session.end(services.reportError);
    upload.respond(503);
    // Long enough for a second attempt, which starts within two seconds after a lost connection.
    // If the logout hadn't stopped the post, an upload or a toast would be there by now.
    await vi.advanceTimersByTimeAsync(3000);
    return { services, server };
  }

  it('causes no error message after the logout', async () => {
    const { server } = await logOutDuringUpload();
    expect(publishProgress.isActive).toBe(false);
    expect(uploads).toEqual([]);
    expect(overlay.toast).toBeUndefined();
    expect(server.published).toEqual([]);
  });

  it('is published after the user’s next login', async () => {
    const { services, server } = await logOutDuringUpload();
    await services.currentUser.setToken('next');
    // Continues the submission that the logout has interrupted. The photo never arrived, so it is
    // uploaded from the beginning.
    void submissionsOf(services).resume([postSubmission]);
    (await nextUpload()).respond(200);
    await vi.waitFor(() => expect(server.published).toMatchObject([{ content: '晚安' }]));
  });
});

describe('a video is no longer compressed', () => {
  /** A worker that never finishes. */
  class BusyWorker {
    /**
     * The mocks are static because the app creates the worker itself. Each instance shares them,
     * so a test can see the calls without having the instance.
     */
    static readonly postMessage = vi.fn();
    static readonly terminate = vi.fn();
    postMessage = BusyWorker.postMessage;
    terminate = BusyWorker.terminate;
  }

  // Saves a draft with a video without opening a publish page, so no page has started to compress
  // it.
  async function saveVideoDraft() {
    const { services } = await startPublishing();
    const draft = new PostDraft();
    const { coverUrl } = await addTrimmedVideo(services, draft);
    await postDraftsOf(services).save(draft.snapshot);
    return { services, draftId: draft.id, coverUrl };
  }

  const expectCompression = () => vi.waitFor(() => expect(BusyWorker.postMessage).toHaveBeenCalled());
  const expectNoCompression = () => vi.waitFor(() => expect(BusyWorker.terminate).toHaveBeenCalled());

  async function expectNoCompressionAfterLogout({ currentUser, reportError }: Services) {
    await expectCompression();
    // Without this check, a compression that had stopped too early would look as if the logout had
    // stopped it.
    expect(BusyWorker.terminate).not.toHaveBeenCalled();
    await currentUser.session.end(reportError);
    await expectNoCompression();
  }

  beforeEach(() => {
    vi.stubGlobal('Worker', BusyWorker);
    // The static mocks outlive each test. Calls left over from an earlier one would satisfy the
    // waits immediately.
    BusyWorker.postMessage.mockClear();
    BusyWorker.terminate.mockClear();
  });

  it('after the user leaves the publish page without submitting its post', async () => {
    const { services, openPage } = await startPublishing();
    const { draft, leave } = await openPage({ leaveChoice: 'save' });
    await addTrimmedVideo(services, draft);
    // The worker must be busy before the user leaves, or there would be nothing to terminate.
    await expectCompression();
    await leave();
    await expectNoCompression();
  });

  it('after a logout, if its post was submitted', async () => {
    const { services, openPage } = await startPublishing();
    const { page, draft } = await openPage();
    await addTrimmedVideo(services, draft);
    await page.submit();
    await expectNoCompressionAfterLogout(services);
  });

  it('after a logout, if its post was submitted before a restart of the app', async () => {
    const { services, draftId } = await saveVideoDraft();
    // Submits `postSubmission` directly instead of through `publishPost`, so its own `send` runs.
    // That creates a new compressor, as it does for a submission from an earlier session, and must
    // also stop it.
    void submissionsOf(services).submit(postSubmission, draftId);
    await expectNoCompressionAfterLogout(services);
  });

  it('if the cover of its post is missing on the phone, so that the post fails', async () => {
    const { services, draftId, coverUrl } = await saveVideoDraft();
    // The post fails because of the cover while the worker is still busy with the video. The
    // `finally` block in `send` then stops the compressor, which would otherwise go on working for
    // a post that has already failed.
    await services.device.files.remove(coverUrl);
    void submissionsOf(services).submit(postSubmission, draftId);
    await expectCompression();
    await expectNoCompression();
  });
});

describe('when the video compressor can’t be downloaded, a video post', () => {
  /** A worker whose script fails to load. */
  class FailingWorker {
    onerror = (_: Partial<ErrorEvent>) => {};
    /**
     * Fails in a microtask, so the code that posts the message can finish before it hears of the
     * error.
     */
    postMessage = () => queueMicrotask(() => this.onerror({}));
    terminate() {}
  }

  async function publishVideo() {
    // The stub must be in place before the draft gets its video, because an open page starts to
    // compress without waiting for `submit`.
    vi.stubGlobal('Worker', FailingWorker);
    const app = await startPublishing();
    const { page, draft } = await app.openPage();
    const trimmedVideo = await addTrimmedVideo(app.services, draft);
    await page.submit();
    await waitUntilIdle();
    // `trimmedVideo` holds the paths of the edited files, whereas `originalPath` is the video that
    // the user picked.
    return { ...app, trimmedVideo, originalPath: draft.media[0]!.path };
  }

  it('is saved as a draft, with a hint to check the network', async () => {
    const { services, originalPath } = await publishVideo();
    expect(overlay.toast?.text).toContain('请检查网络');
    // The saved draft refers to the original video, so the user can still open and submit it when
    // the network is back.
    expect(postDraftsOf(services).latest?.media).toEqual([originalPath]);
  });

  it('is still published if its video was already uploaded', async () => {
    const { services, server, openPage, trimmedVideo } = await publishVideo();
    const drafts = postDraftsOf(services);
    const { videoUrl, coverUrl } = trimmedVideo;
    // The keys are paths on the phone and the values are paths on the server. The cover needs an
    // entry too, or it would still have to be uploaded.
    const uploadedPaths = { [videoUrl]: 'pv/1.mp4', [coverUrl]: 'pi/1.jpg' };
    await drafts.save({ ...drafts.latest!, arrived: uploadedPaths });
    await (await openPage()).page.submit();
    await vi.waitFor(() => expect(server.published).toMatchObject([{ video: { videoUrl: 'pv/1.mp4' } }]));
  });
});
