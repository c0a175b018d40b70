import { Code, ConnectError } from '@connectrpc/connect';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { checkAvatarFace } from '@/account/face/findFace';
import { submitLateFace } from '@/account/face/submitLateFace';
import { FriendshipPurpose, Mbti } from '@/api/schema/gen/user/v1/user_pb';
import { openController } from '@/app/navigation/testPage';
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import type { ProfileChanges } from '@/app/sync/mutations';
import { uploadImage } from '@/media/upload/uploadImage';
import { peopleOf } from '@/people/People';
import { overlay } from '@/ui_kit/feedback/overlay';
import { ProfileEditController } from './ProfileEditController';
import { serverProfile, startTestEditor } from './startTestEditor';

vi.mock('@/account/face/findFace', () => ({ checkAvatarFace: vi.fn() }));
vi.mock('@/media/upload/uploadImage', () => ({ uploadImage: vi.fn() }));

beforeEach(() => {
  vi.mocked(uploadImage).mockReset().mockResolvedValue('quon-audit-test/ui/new.jpg');
  vi.mocked(checkAvatarFace).mockReturnValue({
    waitForFace: async () => true,
    wasFoundLate: async () => false,
  });
});

it('keeps profile edits from before the profile has loaded, and all edits if the server refuses the save', async () => {
  const { editor, leave, saves, server } = await startTestEditor();
  let answer = (_info: object) => {};
  server.profile = new Promise((resolve) => {
    answer = resolve;
  });
  const loading = editor.load();
  editor.change({ nickname: '小满', mbti: Mbti.INFP });
  answer(serverProfile);
  await loading;
  expect([editor.profile?.nickname, editor.hasChanges]).toEqual(['小满', true]);

  server.refusesUpdates = true;
  await editor.save();
  expect([saves.length, leave.mock.calls.length, editor.profile?.nickname]).toEqual([0, 0, '小满']);
  server.refusesUpdates = false;
  await editor.save();
  expect(leave).toHaveBeenCalledOnce();
  expect(saves[0]).toMatchObject({
    nickname: '小满',
    mbti: Mbti.INFP,
    language: [143],
    friendshipPurpose: [FriendshipPurpose.Friends],
  });
});

async function visitEditor(services: Services) {
  const { controller: editor, end } = openController(() => new ProfileEditController(services, vi.fn()));
  await vi.waitFor(() => expect(editor.profile).toBeDefined());
  return { editor, end };
}

/** Changes fields and leaves the editor without saving them. */
async function leaveDraft(services: Services, changes: ProfileChanges) {
  const { editor, end } = await visitEditor(services);
  editor.change(changes);
  end();
  await vi.waitFor(async () => expect(await services.cache.readMap('7_profile_draft')).toBeDefined());
}

it('restores unsaved profile edits at the next visit, except pictures, whose files are deleted', async () => {
  const { services } = await startTestEditor();
  await leaveDraft(services, { intro: '周末徒步', avatar: 'local:1' });
  const { editor } = await visitEditor(services);
  await vi.waitFor(() => expect(editor.profile!.intro).toBe('周末徒步'));
  expect(editor.profile!.avatar).toBe(serverProfile.avatar);
});

it('removes the draft of a profile once it is saved', async () => {
  const { services, server } = await startTestEditor();
  await leaveDraft(services, { intro: '周末徒步' });
  const saving = await visitEditor(services);
  await vi.waitFor(() => expect(saving.editor.profile!.intro).toBe('周末徒步'));
  await saving.editor.save();
  saving.end();
  server.profile = Promise.resolve({ ...serverProfile, intro: '想去海边' });
  const { editor } = await visitEditor(services);
  await vi.waitFor(() => expect(editor.profile!.intro).toBe('想去海边'));
  expect(editor.hasChanges).toBe(false);
});

it('counts a profile field that was changed back as unchanged', async () => {
  const { services, server } = await startTestEditor();
  server.profile = Promise.resolve({ ...serverProfile, intro: '想去海边' });
  const first = await visitEditor(services);
  first.editor.change({ intro: '' });
  first.editor.change({ intro: '想去海边' });
  expect(first.editor.hasChanges).toBe(false);
  first.end();
  server.profile = Promise.resolve({ ...serverProfile, intro: '去过海边' });
  const { editor } = await visitEditor(services);
  await vi.waitFor(() => expect(editor.profile!.intro).toBe('去过海边'));
});

it('restores only those fields of a profile draft that no other device has changed since', async () => {
  const { services, server } = await startTestEditor();
  await leaveDraft(services, { intro: '写到一半', height: 180 });
  server.profile = Promise.resolve({ ...serverProfile, intro: '住在海边' });
  const { editor } = await visitEditor(services);
  await vi.waitFor(() => expect(editor.profile).toMatchObject({ intro: '住在海边', height: 180 }));
  editor.change({ intro: '又搬走了' });
  await editor.load();
  expect(editor.profile!.intro).toBe('又搬走了');
});

it('restores a profile draft even if the phone still stores an older save of the same field', async () => {
  const confirmedChanges = [['profile', 7, { intro: '住在山里' }, Date.now()]];
  const { services, server } = await startTestEditor({
    preferences: { '7_answered_choices': JSON.stringify(confirmedChanges) },
    replies: {
      '7_user_info': { intro: '住在海边' },
      '7_profile_draft': { intro: '写到一半', before: { intro: '住在海边' } },
    },
  });
  let answer = (_info: object) => {};
  server.profile = new Promise((resolve) => {
    answer = resolve;
  });
  const { controller: editor } = openController(() => new ProfileEditController(services, vi.fn()));
  await vi.waitFor(() => expect(editor.profile).toBeDefined());
  await new Promise((resolve) => setTimeout(resolve, 20));
  answer({ ...serverProfile, intro: '住在海边' });
  await vi.waitFor(() => expect(editor.profile!.intro).toBe('写到一半'));
});

it('keeps profile fields that another device has changed when the user saves other ones', async () => {
  const { editor, saves, server } = await startTestEditor();
  await editor.load();
  editor.change({ height: 180 });
  server.profile = Promise.resolve({ ...serverProfile, nickname: '小满', height: 170 });
  await editor.save();
  expect(saves[0]).toMatchObject({ nickname: '小满', height: 180 });
});

it('closes the profile editor without an error message if the connection is lost during the save', async () => {
  vi.stubGlobal('navigator', { userActivation: { isActive: true } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const { editor, leave, server } = await startTestEditor();
  await editor.load();
  editor.change({ height: 180 });
  overlay.closeToast();
  server.profile = Promise.reject(new ConnectError('', Code.Unavailable));
  server.profile.catch(() => {});
  await editor.save();
  expect(leave).toHaveBeenCalledOnce();
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(overlay.toast).toBeUndefined();
});

it('updates the saved profile if the face check finds a face only after the save', async () => {
  const { services, editor, saves, server } = await startTestEditor();
  await editor.load();
  let finishFaceCheck = (_isFound: boolean) => {};
  const late = new Promise<boolean>((resolve) => {
    finishFaceCheck = resolve;
  });
  vi.mocked(checkAvatarFace).mockReturnValue({ waitForFace: async () => false, wasFoundLate: () => late });
  editor.setAvatar(await services.device.files.add(new Blob(['face'])));
  await editor.save();
  const onChange = vi.fn();
  mutationQueueOf(services).subscribe('profile', onChange);
  server.refusesUpdates = true;
  void submitLateFace(services, { waitForFace: async () => false, wasFoundLate: async () => true });
  await vi.waitFor(() => expect(onChange).toHaveBeenLastCalledWith(7, { isFace: false }, true));
  server.refusesUpdates = false;
  finishFaceCheck(true);
  await vi.waitFor(() => expect(saves.map(({ isFace }) => isFace)).toEqual([false, true]));
});

it('saves nothing if the avatar can’t be uploaded, and uploads it only once if the save is retried', async () => {
  const { services, editor, saves, server } = await startTestEditor();
  await editor.load();
  const photo = await services.device.files.add(new Blob(['face']));
  const { path } = photo;
  editor.setAvatar(photo);
  vi.mocked(uploadImage).mockRejectedValueOnce(new Error('Connection lost'));
  await editor.save();
  expect([saves.length, editor.profile?.avatar]).toEqual([0, path]);
  server.refusesUpdates = true;
  await editor.save();
  server.refusesUpdates = false;
  await editor.save();
  expect(uploadImage).toHaveBeenCalledTimes(2);
  expect(saves[0]).toMatchObject({ avatar: 'quon-audit-test/ui/new.jpg', isFace: true });
  expect(peopleOf(services).get(7).nickname).toBe('浩然');
  editor.close();
  await expect.poll(() => services.device.files.find(path)).toBeUndefined();
});

it('rejects a nickname with only one character', async () => {
  const { editor, saves } = await startTestEditor();
  await editor.load();
  editor.change({ nickname: '满' });
  await editor.save();
  expect([saves.length, overlay.toast?.text]).toEqual([0, '昵称长度不能小于2个字']);
});
