/*
 * Checks how an unfinished post survives on the phone: it is typed into the draft of a publish
 * page, stored by a timed save or on leaving, and read back through a page opened later or
 * `postDraftsOf(services).latest`. The tests share no state of their own; each starts its own app
 * with `startPublishing`, directly or through a helper. Time is advanced by hand, so a timed save
 * happens when a test moves the clock. Promises resolved by the tests fix the order of steps that
 * would otherwise race, such as submitting against leaving.
 */
import { create } from '@bufbuild/protobuf';
import { describe, expect, it, vi } from 'vitest';
import { PostPublicInfoSchema, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { type BanInfoItem, BanInfoItemSchema } from '@/api/schema/gen/user/v1/user_pb';
import { createDeferred } from '@/app/createDeferred';
import { postDraftsOf } from './PostDrafts';
import { type LeaveChoice, PublishController } from './PublishController';
import { postSubmission } from './postSubmission';
import {
  addTrimmedVideo,
  setUpPublishTests,
  startPublishing,
  USER_ID,
  waitUntilIdle,
} from './testPublishing';

// Vitest hoists these calls above the imports, so the code under test gets the fakes from its
// first import on. One fake module stands in for both paths.
vi.mock('@/device/pictures/pictures', () => import('./fakePictures'));
vi.mock('@/device/pictures/inspectVideo', () => import('./fakePictures'));

setUpPublishTests();

it('a new post is saved as a draft while the user is still writing', async () => {
  const { services, openPage } = await startPublishing();
  const { draft } = await openPage();
  draft.input.reset('hello');
  // One second is enough for the page to save by itself, without `leave`. The async variant also
  // lets pending promises run between timers.
  await vi.advanceTimersByTimeAsync(1000);
  expect(postDraftsOf(services).latest?.text).toBe('hello');
});

it('a stored draft doesn’t replace a new post that the user starts before the draft has loaded', async () => {
  const { services, openPage } = await startPublishing();
  const { draft, leave } = await openPage({ leaveChoice: 'save' });
  draft.input.reset('old');
  await leave();
  const links = { close: vi.fn(), confirmLeave: async () => undefined };
  // Built by hand, because awaiting `openPage` would give the stored draft time to load. Here
  // `ready` and the typing run without a pause, so no loaded draft can slip in between them.
  const page = new PublishController(services, new AbortController().signal, undefined, links);
  page.ready();
  page.draft.input.reset('new');
  await vi.advanceTimersByTimeAsync(1000);
  expect(page.draft.input.text).toBe('new');
});

describe('when the user leaves the publish page, the app', () => {
  it('keeps the page open if the user neither saves nor discards the post', async () => {
    const { openPage } = await startPublishing();
    const { draft, close, leave } = await openPage();
    draft.input.reset('hello');
    await leave();
    expect(close).not.toHaveBeenCalled();
  });

  it('stores the text, mentions, photos and settings if the user saves the post as a draft', async () => {
    const { addPhoto, openPage } = await startPublishing();
    const { draft, leave } = await openPage({ leaveChoice: 'save' });
    const photo = await addPhoto('a');
    draft.input.reset('和 @南风 一起', { 南风: 3 });
    draft.setMedia([photo]);
    // Both values are the opposite of the defaults in `PostDraft`, so a page that fell back to the
    // defaults would fail the check.
    draft.changeSettings({ hiddenInMap: true, freeDownload: false });
    await leave();
    expect((await openPage()).draft.snapshot).toMatchObject({
      text: '和 @南风 一起',
      mentions: { 南风: 3 },
      media: [photo.path],
      hiddenInMap: true,
      freeDownload: false,
    });
  });

  it('deletes the draft if the user discards the post', async () => {
    const { openPage } = await startPublishing();
    const { draft, leave } = await openPage({ leaveChoice: 'save' });
    draft.input.reset('hello');
    await leave();
    const reopened = await openPage({ leaveChoice: 'discard' });
    // Proves that the draft was stored at first. Without this, the empty page at the end could
    // just mean that nothing had been saved.
    expect(reopened.draft.input.text).toBe('hello');
    await reopened.leave();
    expect((await openPage()).draft.isEmpty).toBe(true);
  });

  it.each([
    ['saves', 'save', 'hello'],
    ['discards', 'discard', undefined],
  ] as const)(
    'doesn’t publish the post if the user %s it right after tapping "Publish"',
    async (_, choice, text) => {
      const { services, server, openPage } = await startPublishing();
      const leaveChoice = createDeferred<LeaveChoice>();
      const { page, draft, leave } = await openPage({ leaveChoice: leaveChoice.promise });
      draft.input.reset('hello');
      const ban = createDeferred<BanInfoItem>();
      // Holds `submit` at the ban check, so that `leave` starts while the submission is still
      // under way.
      vi.spyOn(services.bans, 'getPostBan').mockReturnValueOnce(ban.promise);
      const submitted = page.submit();
      const left = leave();
      ban.resolve(create(BanInfoItemSchema));
      // The submission ends before the user answers the leave question. An open question alone
      // must therefore keep the post from being sent, whichever answer follows.
      await submitted;
      leaveChoice.resolve(choice);
      await left;
      // Lets background work finish first, since a post sent late would otherwise be missed by the
      // next check.
      await waitUntilIdle();
      expect(server.published).toEqual([]);
      expect(postDraftsOf(services).latest?.text).toBe(text);
    },
  );
});

describe('a restored draft that turns out to be published already', () => {
  async function restoreDraft() {
    const { services, server, openPage } = await startPublishing();
    const { draft, leave } = await openPage({ leaveChoice: 'save' });
    draft.input.reset('hello');
    // Differs from the default, `PUBLIC`, so the tests can see whether the settings are reset
    // along with the text.
    draft.changeSettings({ visible: PostVisible.PRIVATE });
    await leave();
    const reopened = await openPage();
    const info = create(PostPublicInfoSchema, { postId: 99 });
    // Calls the success handler directly, as if an earlier attempt had been confirmed. Nothing is
    // sent, so `server.published` stays empty unless the page itself publishes.
    const reportPublished = () => postSubmission.onSuccess!(services, reopened.draft.id, info);
    return { services, server, ...reopened, reportPublished };
  }

  it('disappears from the publish page', async () => {
    const { draft, reportPublished } = await restoreDraft();
    expect(draft).toMatchObject({ isEmpty: false, settings: { visible: PostVisible.PRIVATE } });
    await reportPublished();
    expect(draft).toMatchObject({ isEmpty: true, settings: { visible: PostVisible.PUBLIC } });
  });

  it('isn’t replaced by an empty post if the user is just submitting it', async () => {
    const { services, server, page, reportPublished } = await restoreDraft();
    // The confirmation arrives in the middle of `submit`, after the user has tapped the button but
    // before the ban check has answered.
    vi.spyOn(services.bans, 'getPostBan').mockImplementationOnce(async () => {
      await reportPublished();
      return create(BanInfoItemSchema);
    });
    await page.submit();
    await waitUntilIdle();
    expect(server.published).toEqual([]);
  });

  it('stays on the publish page if the user has edited it, but isn’t saved again when they empty it', async () => {
    const { services, draft, leave, reportPublished } = await restoreDraft();
    // The text is now "hello!" while the confirmed version is "hello", so clearing the page would
    // lose the user's edit.
    draft.input.append('!');
    await reportPublished();
    expect(draft.input.text).toBe('hello!');
    // The page saves the edited text.
    draft.input.append('!');
    await vi.advanceTimersByTimeAsync(1000);
    draft.input.reset();
    await leave();
    // Unlike a draft that was never published, this one must not fall back to its earlier version,
    // which is already online.
    expect(postDraftsOf(services).latest).toBeUndefined();
  });
});

describe('a saved draft of a post with a video', () => {
  async function saveDraftWithVideo() {
    const app = await startPublishing();
    // The place id is stored as `clubId`, but `PostDraft.restore` doesn't copy it back.
    const { draft, leave } = await app.openPage({ leaveChoice: 'save', placeId: 201 });
    draft.input.reset('到了');
    const trimmedVideo = await addTrimmedVideo(app.services, draft);
    await leave();
    return { ...app, trimmedVideo };
  }

  it('keeps its text and video if the user empties the post and leaves without saving', async () => {
    const { services, openPage, trimmedVideo } = await saveDraftWithVideo();
    const { page, draft, leave } = await openPage();
    // Removing the only asset also clears `draft.video`, so the save below stores a version
    // without the video.
    page.media.remove(draft.media[0]!);
    // The page saves the draft while the user edits it.
    await postDraftsOf(services).save(draft.snapshot);
    draft.input.reset();
    await leave();
    const reopened = await openPage();
    // The trimmed file has to survive too, because `findMedia` returns nothing for a video whose
    // trimmed copy is gone.
    expect(reopened.draft).toMatchObject({ isVideo: true, video: trimmedVideo });
    expect(reopened.draft.input.text).toBe('到了');
  });

  it('doesn’t stay linked to a place after the user reopens the draft', async () => {
    const { openPage } = await saveDraftWithVideo();
    expect((await openPage()).draft.checkInPlaceId).toBeUndefined();
  });

  it('removes its video and cover files when the user discards the draft', async () => {
    const { services, openPage, trimmedVideo } = await saveDraftWithVideo();
    const { files } = services.device;
    const findTrimmedFiles = () =>
      Promise.all([files.find(trimmedVideo.videoUrl), files.find(trimmedVideo.coverUrl)]);
    // Both files must exist beforehand, or the check after discarding would prove nothing.
    expect(await findTrimmedFiles()).not.toContain(undefined);
    await (await openPage({ leaveChoice: 'discard' })).leave();
    // Polls, because the files may still be waiting for deletion when `leave` resolves.
    await vi.waitFor(async () => expect(await findTrimmedFiles()).toEqual([undefined, undefined]));
  });

  it('can be discarded even if the phone fails to delete its files', async () => {
    const { services, openPage } = await saveDraftWithVideo();
    const { close, leave } = await openPage({ leaveChoice: 'discard' });
    vi.spyOn(services.device.files, 'remove').mockRejectedValue(new Error('The storage is damaged'));
    await leave();
    expect(close).toHaveBeenCalled();
    // `PostDrafts.remove` rewrites the stored list before it deletes files, and
    // `deleteUnusedFiles` hands a rejection to `reportError`, so the draft is gone either way.
    expect(postDraftsOf(services).latest).toBeUndefined();
  });

  it('keeps its video when the login expires and the user logs in again', async () => {
    const { services, openPage } = await startPublishing();
    const { currentUser } = services;
    const { page, draft } = await openPage();
    const trimmedVideo = await addTrimmedVideo(services, draft);
    await postDraftsOf(services).save(draft.snapshot);
    await currentUser.logout({ message: '登录已过期' });
    // Close the publish page, as the app does when it opens the login page.
    page.close();
    // A new token with the same user id: the draft must be found by account, not by login.
    await currentUser.setToken(crypto.randomUUID());
    await currentUser.setUserId(USER_ID);
    expect((await openPage()).draft).toMatchObject({ isVideo: true, video: trimmedVideo });
  });
});
