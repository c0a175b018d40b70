/*
 * Tests the profile editor from loading to saving, against a fake server that can delay, refuse or
 * drop requests. The first groups cover saving, offline retries and new pictures, while the last
 * one follows an unsaved draft through the cache into a newly opened editor. Requests that reach
 * the server are collected in `saves`, so the tests can tell a change that was sent from one that
 * is only shown. Image upload and face detection are mocked, and the tests work as user 7 unless
 * they switch accounts.
 */
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { checkAvatarFace } from '@/account/face/checkAvatarFace';
import { submitLateFace } from '@/account/face/submitLateFace';
import { FriendshipPurpose, Mbti } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { openController } from '@/app/navigation/testPage';
import type { Services } from '@/app/services';
import { SessionScope } from '@/app/session/SessionScope';
import { nextTimestamp } from '@/app/sync/logicalClock';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import type { ProfileChanges } from '@/app/sync/mutations';
import { t } from '@/app/texts/texts';
import { uploadImage } from '@/media/upload/uploadImage';
import { peopleOf } from '@/people/People';
import { overlay } from '@/ui_kit/feedback/overlay';
import { ProfileEditController } from './ProfileEditController';
import { restoreDraftOnRefusal } from './restoreDraftOnRefusal';
import { serverProfile, startTestEditor } from './startTestEditor';

// Vitest hoists these mocks above the imports, so the controller gets the mocked functions too.
vi.mock('@/account/face/checkAvatarFace', () => ({ checkAvatarFace: vi.fn() }));
vi.mock('@/media/upload/uploadImage', () => ({ uploadImage: vi.fn() }));

const uploadedPath = 'quon-audit-test/ui/new.jpg';

beforeEach(() => {
  // The reset also clears the recorded calls and any implementation set by a single test.
  // `toHaveBeenCalledOnce` depends on that.
  vi.mocked(uploadImage).mockReset().mockResolvedValue(uploadedPath);
  vi.mocked(checkAvatarFace).mockReturnValue({
    waitForFace: async () => true,
    wasFoundLate: async () => false,
  });
});

async function startLoadedEditor() {
  const app = await startTestEditor();
  await app.editor.load();
  return app;
}

describe('the profile editor', () => {
  it('keeps edits that the user makes before the profile has loaded', async () => {
    const { editor, server } = await startTestEditor();
    // The reply is held back until `sendProfile` is called, which leaves time to edit while the
    // request is running.
    const sendProfile = server.delayProfile();
    const loading = editor.load();
    editor.change({ nickname: '小满' });
    sendProfile();
    await loading;
    // The draft keeps edits apart from the server's profile, so the arriving reply can't overwrite
    // them.
    expect(editor.profile?.nickname).toBe('小满');
    expect(editor.hasChanges).toBe(true);
  });

  it('sends the edited profile to the server and closes', async () => {
    const { editor, leave, saves } = await startLoadedEditor();
    editor.change({ nickname: '小满', mbti: Mbti.INFP });
    await editor.save();
    expect(leave).toHaveBeenCalledOnce();
    expect(saves).toHaveLength(1);
    // Only the nickname and `mbti` were edited. The other two fields show that the request carries
    // unedited values as well.
    expect(saves[0]).toMatchObject({
      nickname: '小满',
      mbti: Mbti.INFP,
      language: [143],
      friendshipPurpose: [FriendshipPurpose.Friends],
    });
  });

  it('stays open and keeps all edits if the server refuses to save', async () => {
    const { editor, leave, server } = await startLoadedEditor();
    editor.change({ nickname: '小满' });
    server.refusesUpdates = true;
    await editor.save();
    // A refused mutation ends `submitChanges` before it discards the edits and leaves.
    expect(leave).not.toHaveBeenCalled();
    expect(editor.profile?.nickname).toBe('小满');
  });

  it('rejects a nickname with only one character', async () => {
    const { editor, saves } = await startLoadedEditor();
    // One character is below the minimum length, so `save` returns before it reaches the mutation
    // queue.
    editor.change({ nickname: '满' });
    await editor.save();
    expect(saves).toEqual([]);
    expect(overlay.toast?.text).toBe(t('nicknameTooShort'));
  });

  it('keeps another device’s changes to fields that the user hasn’t edited', async () => {
    const { editor, saves, server } = await startLoadedEditor();
    editor.change({ height: 180 });
    // The editor has already loaded the old profile. The nickname expected below must therefore
    // come from the server's newer one, while the edited height of 180 wins over 170.
    server.profile = Promise.resolve({ ...serverProfile, nickname: '小满', height: 170 });
    await editor.save();
    expect(saves[0]).toMatchObject({ nickname: '小满', height: 180 });
  });

  it('closes without an error if the phone is offline, because the edits are saved later', async () => {
    // The app shows connection errors only after a tap, so this simulates one.
    vi.stubGlobal('navigator', { userActivation: { isActive: true } });
    onTestFinished(() => void vi.unstubAllGlobals());
    const { services, editor, leave, server } = await startLoadedEditor();
    editor.change({ height: 180 });
    // Clears earlier toasts, so that the final check only sees what the offline save and its retry
    // have shown.
    overlay.closeToast();
    server.isUnreachable = true;
    await editor.save();
    expect(leave).toHaveBeenCalledOnce();
    // The app retries the save in the background.
    await mutationQueueOf(services).flush();
    expect(overlay.toast).toBeUndefined();
  });

  it('still shows edits that were saved offline when it is opened again', async () => {
    const { services, editor, server } = await startLoadedEditor();
    server.isUnreachable = true;
    editor.change({ height: 180 });
    await editor.save();
    // The second editor shares the services and thus the mutation queue. Its `merge` lays the
    // queued height over the loaded profile, so 180 counts as a saved value and not as an unsaved
    // edit.
    const { controller: reopened } = openController(() => new ProfileEditController(services, vi.fn()));
    await vi.waitFor(() => expect(reopened.profile?.height).toBe(180));
    expect(reopened.hasChanges).toBe(false);
  });

  it('sends the edits of two saves together if the phone was offline', async () => {
    const { services, editor, saves, server } = await startLoadedEditor();
    server.isUnreachable = true;
    editor.change({ height: 180 });
    await editor.save();
    // The first save has emptied the draft, so the height now exists only in the queue.
    // `submitChanges` adds the pending value to the new edits, which gives one request with height
    // 180 and weight 70.
    editor.change({ weight: 70 });
    await editor.save();
    server.isUnreachable = false;
    await mutationQueueOf(services).flush();
    expect(saves).toMatchObject([{ height: 180, weight: 70 }]);
  });
});

it('a new cover picture is uploaded when the user saves the profile, and appears on their page', async () => {
  const { services, editor, saves } = await startLoadedEditor();
  // Gives the picture a path on the phone, which is what makes the editor upload it when saving.
  const { path } = await services.device.files.add(new Blob(['beach']));
  editor.change({ backgroundImage: path });
  await editor.save();
  expect(saves).toMatchObject([{ backgroundImage: uploadedPath }]);
  // The page reads from `People`, which `showSavedProfile` patches without waiting for another
  // server reply.
  expect(peopleOf(services).get(7).backgroundImage).toBe(uploadedPath);
});

describe('a new avatar', () => {
  async function chooseAvatar() {
    const app = await startLoadedEditor();
    const photo = await app.services.device.files.add(new Blob(['face']));
    // Goes through `setAvatar` and not `change`, because only `setAvatar` starts the face check.
    app.editor.setAvatar(photo);
    return { ...app, path: photo.path };
  }

  it('stays in the editor, unsaved, if its upload fails', async () => {
    const { editor, saves, path } = await chooseAvatar();
    // Only the next upload fails. `uploadPictures` then resolves to false, and nothing is passed
    // to the mutation queue.
    vi.mocked(uploadImage).mockRejectedValueOnce(new Error('Connection lost'));
    await editor.save();
    expect(saves).toEqual([]);
    expect(editor.profile?.avatar).toBe(path);
  });

  it('isn’t uploaded again when the user retries a failed save', async () => {
    const { services, editor, saves, server } = await chooseAvatar();
    server.refusesUpdates = true;
    await editor.save();
    server.refusesUpdates = false;
    await editor.save();
    // After the first upload, the server path replaces the local one in the draft. The second save
    // therefore finds no local avatar to upload.
    expect(uploadImage).toHaveBeenCalledOnce();
    expect(saves[0]).toMatchObject({ avatar: uploadedPath, isFace: true });
    expect(peopleOf(services).get(7).nickname).toBe(serverProfile.nickname);
  });

  it('appears in the whole app, even if an earlier request returns the old one afterwards', async () => {
    vi.mocked(uploadImage).mockResolvedValue('https://cdn.example/new.jpg');
    const { services, editor } = await chooseAvatar();
    const people = peopleOf(services);
    // Taken before the save, so that the merge below looks like the late reply to a request that
    // was sent earlier.
    const requestedAt = nextTimestamp();
    await editor.save();
    expect(people.get(7).avatar).toBe('https://cdn.example/new.jpg');
    // The old avatar carries a timestamp from before the save, so it must lose against the new
    // one.
    people.merge({ userId: 7, avatar: serverProfile.avatar }, requestedAt);
    expect(people.get(7).avatar).toBe('https://cdn.example/new.jpg');
  });

  it('doesn’t appear in the profile of another user who has logged in during its upload', async () => {
    const { editor, services, saves } = await chooseAvatar();
    const { currentUser } = services;
    // Switches accounts in the middle of the upload. `submitChanges` has read the user ID and the
    // session's signal before that point, so it still refers to user 7.
    vi.mocked(uploadImage).mockImplementation(async () => {
      // Abort the old session before replacing it: `submitChanges` checks this signal after the
      // mutation and then leaves the new user's profile alone.
      currentUser.session.abort();
      currentUser.session = new SessionScope();
      Object.assign(currentUser.profile, { userId: 8, nickname: '南风', avatar: 'other.jpg' });
      return uploadedPath;
    });
    await editor.save();
    expect(currentUser.profile).toMatchObject({ nickname: '南风', avatar: 'other.jpg' });
    expect(saves).toEqual([]);
  });

  it('is removed from the phone’s temporary files when the editor closes', async () => {
    const { services, editor, path } = await chooseAvatar();
    editor.close();
    // `close` starts the deletion without waiting for it, hence the polling.
    await expect.poll(() => services.device.files.find(path)).toBeUndefined();
  });

  it('is flagged as showing a face even if face detection finishes after the save', async () => {
    // The placeholder is replaced at once, because a promise runs its executor synchronously.
    // Calling `finishFaceCheck` later settles `lateResult`.
    let finishFaceCheck = (_isFound: boolean) => {};
    const lateResult = new Promise<boolean>((resolve) => {
      finishFaceCheck = resolve;
    });
    // Must be set before `chooseAvatar`, since picking the avatar starts the check. The save gets
    // false from `waitForFace`, and the real result follows through `wasFoundLate`.
    vi.mocked(checkAvatarFace).mockReturnValue({
      waitForFace: async () => false,
      wasFoundLate: () => lateResult,
    });
    const { editor, saves } = await chooseAvatar();
    await editor.save();
    finishFaceCheck(true);
    // The first request is the save itself, the second is the correction sent by `submitLateFace`.
    await vi.waitFor(() => expect(saves.map(({ isFace }) => isFace)).toEqual([false, true]));
  });

  it('isn’t flagged as showing a face if the server rejects the flag', async () => {
    const { services, server } = await startLoadedEditor();
    const onProfileChange = vi.fn();
    mutationQueueOf(services).subscribe('profile', onProfileChange);
    server.refusesUpdates = true;
    // Runs without an editor and isn't awaited; the subscriber above reports the outcome.
    void submitLateFace(services, { waitForFace: async () => false, wasFoundLate: async () => true });
    // The last notification must carry the old value again, which shows that the optimistic flag
    // was rolled back.
    await vi.waitFor(() => expect(onProfileChange).toHaveBeenLastCalledWith(7, { isFace: false }, 'refused'));
  });
});

describe('an unsaved profile draft', () => {
  /** Opens the editor and waits until it shows a profile. */
  async function openEditor(services: Services) {
    // The editor's own `leave` callback is a mock that closes nothing. Tests have to call the
    // returned `leave` to end the controller.
    const { controller: editor, end } = openController(() => new ProfileEditController(services, vi.fn()));
    await vi.waitFor(() => expect(editor.profile).toBeDefined());
    return { editor, leave: end };
  }

  /** Changes fields and leaves the editor without saving them. */
  async function leaveDraft(services: Services, changes: ProfileChanges) {
    const { editor, leave } = await openEditor(services);
    editor.change(changes);
    leave();
    // The draft is written asynchronously, so wait until it is in the cache before another editor
    // opens.
    await vi.waitFor(async () => expect(await services.cache.readMap('7_profile_draft')).toBeDefined());
  }

  it('is restored when the editor opens again, but without new pictures', async () => {
    const { services } = await startTestEditor();
    // The avatar is included to show that `snapshot` leaves pictures out: only the intro comes
    // back.
    await leaveDraft(services, { intro: '周末徒步', avatar: 'local:1' });
    const { editor } = await openEditor(services);
    await vi.waitFor(() => expect(editor.profile!.intro).toBe('周末徒步'));
    expect(editor.profile!.avatar).toBe(serverProfile.avatar);
  });

  it('contains edits that were saved offline and later refused by the server', async () => {
    const { services, editor, server } = await startLoadedEditor();
    // Has to be active before the queue is flushed, because the refusal arrives there, long after
    // the editor has accepted the offline save.
    restoreDraftOnRefusal(services);
    server.isUnreachable = true;
    editor.change({ intro: '周末徒步' });
    await editor.save();
    // The server is reachable again but refuses, so the queued save gets a final answer instead of
    // another retry.
    server.isUnreachable = false;
    server.refusesUpdates = true;
    await mutationQueueOf(services).flush();
    const { editor: reopened } = await openEditor(services);
    await vi.waitFor(() => expect(reopened.profile!.intro).toBe('周末徒步'));
    // The restored intro is an unsaved edit again, unlike a save that is still waiting in the
    // queue.
    expect(reopened.hasChanges).toBe(true);
  });

  it('is removed when the user discards it', async () => {
    const { services } = await startTestEditor();
    await leaveDraft(services, { intro: '周末徒步' });
    const { editor, leave } = await openEditor(services);
    await vi.waitFor(() => expect(editor.profile!.intro).toBe('周末徒步'));
    // Not awaited yet, because it waits for the confirmation dialog that the next line closes with
    // `true`.
    const leaving = editor.confirmLeave();
    navigator.close(navigator.top!, true);
    await leaving;
    // The edits must be discarded before the editor ends. With no changes left, `snapshot` is
    // undefined and the stored draft goes away.
    leave();
    await vi.waitFor(async () => expect(await services.cache.readMap('7_profile_draft')).toBeUndefined());
  });

  it('is removed once the profile is saved', async () => {
    const { services, server } = await startTestEditor();
    await leaveDraft(services, { intro: '周末徒步' });
    const second = await openEditor(services);
    await vi.waitFor(() => expect(second.editor.profile!.intro).toBe('周末徒步'));
    await second.editor.save();
    second.leave();
    await vi.waitFor(async () => expect(await services.cache.readMap('7_profile_draft')).toBeUndefined());

    // A third intro, different from the draft's, so the text shown below can only come from the
    // server.
    server.profile = Promise.resolve({ ...serverProfile, intro: '想去海边' });
    const third = await openEditor(services);
    await vi.waitFor(() => expect(third.editor.profile!.intro).toBe('想去海边'));
    expect(third.editor.hasChanges).toBe(false);
  });

  it('omits fields that the user has reset to their saved values', async () => {
    const { services, server } = await startTestEditor();
    server.profile = Promise.resolve({ ...serverProfile, intro: '想去海边' });
    const first = await openEditor(services);
    // The field is still among the edits after the second change, but it equals the server's
    // value. `hasChanges` is therefore false and no draft is stored.
    first.editor.change({ intro: '' });
    first.editor.change({ intro: '想去海边' });
    expect(first.editor.hasChanges).toBe(false);
    first.leave();

    server.profile = Promise.resolve({ ...serverProfile, intro: '去过海边' });
    const second = await openEditor(services);
    await vi.waitFor(() => expect(second.editor.profile!.intro).toBe('去过海边'));
  });

  it('doesn’t overwrite newer changes from another device', async () => {
    const { services, server } = await startTestEditor();
    await leaveDraft(services, { intro: '写到一半', height: 180 });
    // Only the intro now differs from the draft's `before` value, so it is dropped. The height is
    // the same on the server as before, so the draft's 180 is kept.
    server.profile = Promise.resolve({ ...serverProfile, intro: '住在海边' });
    const { editor } = await openEditor(services);
    await vi.waitFor(() => expect(editor.profile).toMatchObject({ intro: '住在海边', height: 180 }));

    // The user can edit the replaced field again.
    editor.change({ intro: '又搬走了' });
    await editor.load();
    expect(editor.profile!.intro).toBe('又搬走了');
  });

  it('is shown in the editor instead of an older saved value', async () => {
    // Three intros compete here: this older save, the server's value and the draft, which was
    // written on top of the server's value.
    const olderSave = ['profile', 7, { intro: '住在山里' }, Date.now()];
    const { services, server } = await startTestEditor({
      preferences: { '7_answered_choices': JSON.stringify([olderSave]) },
      replies: {
        '7_user_info': { intro: '住在海边' },
        '7_profile_draft': { intro: '写到一半', before: { intro: '住在海边' } },
      },
    });
    // The delayed reply has the same intro as the draft's `before`. Once it is merged, the field
    // counts as unchanged on the server and the draft's text is shown.
    const sendProfile = server.delayProfile({ ...serverProfile, intro: '住在海边' });
    // Set up before the editor opens, so that the spy records the promise of each cache read and
    // the test can wait for them.
    const readCache = vi.spyOn(services.cache, 'readMap');
    const { editor } = await openEditor(services);
    // Wait until the draft has been restored, and only then send the profile.
    await Promise.all(readCache.mock.results.map(({ value }) => value));
    sendProfile();
    await vi.waitFor(() => expect(editor.profile!.intro).toBe('写到一半'));
  });
});
