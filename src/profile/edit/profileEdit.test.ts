/*
 * Tests editing and saving a profile, the private album and some helpers of the editor.
 * `startEditor` starts a test app with a fake back end, whose `server` object a test changes
 * midway to refuse requests, to be out of reach or to answer with another phone's data. The
 * requests it accepts are collected in `saves` and `albums`. A restart of the app is imitated by a
 * new `SessionScope`, after which the album has only what was stored on the device or is merged
 * again.
 */
import { create } from '@bufbuild/protobuf';
import { Code, ConnectError } from '@connectrpc/connect';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { checkAvatarFace } from '@/account/face/findFace';
import { submitLateFace } from '@/account/face/submitLateFace';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import {
  FriendshipPurpose,
  GetInfoReplySchema,
  Login,
  Mbti,
  type UpdateAlbumReq,
  type UpdateInfoReq,
  User,
} from '@/api/schema/gen/user/v1/user_pb';
import { openController } from '@/app/navigation/testPage';
import { SessionScope } from '@/app/session/SessionScope';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { submissionsOf } from '@/app/sync/Submissions';
import { uploadImage } from '@/media/upload/uploadImage';
import { peopleOf } from '@/people/People';
import { startTestApp } from '@/start/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { albumPhotoSubmission, privateAlbumOf } from '../album/PrivateAlbum';
import { bannedWordIn } from './bannedWords';
import { ProfileEditController } from './ProfileEditController';
import { findRegionPath, locatedRegion, worldRegions } from './pickers/regions';
import { profileCompletion } from './profileCompletion';

// Vitest moves these calls above the imports, so the modules under test get the mocks as well. The
// mocks return undefined until `beforeEach` gives them results.
vi.mock('@/account/face/findFace', () => ({ checkAvatarFace: vi.fn() }));
vi.mock('@/media/upload/uploadImage', () => ({ uploadImage: vi.fn() }));

/**
 * The profile as the server has it. The hidden friendship purpose is there on purpose: a save is
 * expected to leave it out.
 */
const stored = {
  nickname: '浩然',
  avatar: 'https://cdn.example/a.jpg',
  language: [143],
  friendshipPurpose: [FriendshipPurpose.FriendPurposeHidden, FriendshipPurpose.Friends],
  privateAlbum: ['https://cdn.example/1.jpg', 'https://cdn.example/2.jpg'],
};

async function startEditor(storage: { preferences?: object; replies?: object } = {}) {
  const saves: UpdateInfoReq[] = [];
  const albums: UpdateAlbumReq[] = [];
  // The handlers read this object on each request, so a change takes effect from the next request
  // on. `info` is a promise so that a test can delay the profile or let it fail.
  const server = { isAway: false, refuses: false, info: Promise.resolve(stored) as Promise<object> };
  const refuse = () => {
    if (server.refuses) throw new ConnectError('不行', Code.FailedPrecondition);
    return {};
  };
  const { services } = await startTestApp({
    preferences: { token: 'token-7', ...storage.preferences },
    replies: { profile: { userId: 7, imUid: 'quon-7' }, ...storage.replies },
    backEnd: (router) => {
      router.service(Login, {
        getPublicKey() {
          // Only this request fails while the server is away. The other handlers would still
          // answer.
          if (server.isAway) throw new ConnectError('', Code.Unavailable);
          return {};
        },
      });
      router.service(User, {
        getInfo: () => server.info,
        getBanInfoList: () => ({}),
        getProfile: () => ({ userId: 7, imUid: 'quon-7', nickname: '浩然' }),
        // `refuse` throws or returns a truthy object, and `push` returns the new length, so the
        // expression ends in an empty reply. Because `refuse` comes first, a refused request is
        // not recorded.
        updateInfo: (request) => refuse() && saves.push(request) > 0 && {},
        updateAlbum(request) {
          refuse();
          albums.push(request);
          // An accepted album is also what the server reports from now on.
          server.info = Promise.resolve({ ...stored, privateAlbum: request.privateAlbum });
          return {};
        },
      });
    },
  });
  const leave = vi.fn();
  // Created directly, so the tests that use this editor call `load` themselves. Those that use
  // `openController` only wait for the profile.
  const editor = new ProfileEditController(services, leave);
  return { services, editor, leave, saves, albums, server };
}

beforeEach(() => {
  // The reset also drops the calls and one-time results of the previous test. Without it, the
  // tests that count uploads would depend on their order.
  vi.mocked(uploadImage).mockReset().mockResolvedValue('quon-audit-test/ui/new.jpg');
  vi.mocked(checkAvatarFace).mockReturnValue({
    waitForFace: async () => true,
    wasFoundLate: async () => false,
  });
});

it('what was edited before the profile arrives stays, and a refused save keeps it all', async () => {
  const { editor, leave, saves, server } = await startEditor();
  // A placeholder that the promise replaces at once, since its executor runs synchronously.
  // Calling `arrive` later delivers the profile at a moment the test chooses.
  let arrive = (_info: object) => {};
  server.info = new Promise((resolve) => {
    arrive = resolve;
  });
  const loading = editor.load();
  editor.change({ nickname: '小满', mbti: Mbti.INFP });
  arrive(stored);
  await loading;
  expect([editor.profile?.nickname, editor.hasChanges]).toEqual(['小满', true]);

  // The refusal must neither close the editor nor lose the input, so that the same save succeeds
  // below without any further edit.
  server.refuses = true;
  await editor.save();
  expect([saves.length, leave.mock.calls.length, editor.profile?.nickname]).toEqual([0, 0, '小满']);
  server.refuses = false;
  await editor.save();
  expect(leave).toHaveBeenCalledOnce();
  // The request also carries fields that weren't edited, such as the languages.
  expect(saves[0]).toMatchObject({
    nickname: '小满',
    mbti: Mbti.INFP,
    language: [143],
    friendshipPurpose: [FriendshipPurpose.Friends],
  });
});

it('what was typed waits for the next visit until it is saved or given up', async () => {
  const { services, server } = await startEditor();
  // One visit to the editor, from opening it to `end`. The profile may be there before the draft
  // is applied, which is why the checks of the draft below wait again.
  const visit = async () => {
    const { controller, end } = openController(() => new ProfileEditController(services, vi.fn()));
    await vi.waitFor(() => expect(controller.profile).toBeDefined());
    return { editor: controller, end };
  };
  const first = await visit();
  // The bio returns on the next visit, but the avatar doesn't: the second visit shows the stored
  // one again.
  first.editor.change({ intro: '周末徒步', avatar: 'local:1' });
  first.end();
  // The draft is written asynchronously. The next visit must not start before it is stored.
  await vi.waitFor(async () => expect(await services.cache.readMap('7_profile_draft')).toBeDefined());
  const second = await visit();
  await vi.waitFor(() => expect(second.editor.profile!.intro).toBe('周末徒步'));
  expect(second.editor.profile!.avatar).toBe(stored.avatar);
  await second.editor.save();
  second.end();
  // Stands for a save on another phone. The draft was used up by the save of the second visit and
  // must not cover this bio.
  server.info = Promise.resolve({ ...stored, intro: '想去海边' });
  const third = await visit();
  await vi.waitFor(() => expect(third.editor.profile!.intro).toBe('想去海边'));
  expect(third.editor.hasChanges).toBe(false);

  // There and back is no change that another phone's could be lost to.
  third.editor.change({ intro: '' });
  third.editor.change({ intro: '想去海边' });
  third.end();
  server.info = Promise.resolve({ ...stored, intro: '去过海边' });
  const fourth = await visit();
  await vi.waitFor(() => expect(fourth.editor.profile!.intro).toBe('去过海边'));

  // What was left unsaved here is older than what another phone has saved since.
  fourth.editor.change({ intro: '写到一半', height: 180 });
  fourth.end();
  server.info = Promise.resolve({ ...stored, intro: '住在海边' });
  const fifth = await visit();
  await vi.waitFor(() => expect(fifth.editor.profile).toMatchObject({ intro: '住在海边', height: 180 }));
  fifth.editor.change({ intro: '又搬走了' });
  // Loading again within a visit must not replace what was typed during it.
  await fifth.editor.load();
  expect(fifth.editor.profile!.intro).toBe('又搬走了');
});

it('what was typed stays where only the phone’s memory of an older save says otherwise', async () => {
  // The phone remembers an answered save with a bio that differs from the cached profile and from
  // the `before` of the draft. The server then confirms the latter two, so the draft still builds
  // on the current bio and is kept.
  const answered = [['profile', 7, { intro: '住在山里' }, Date.now()]];
  const { services, server } = await startEditor({
    preferences: { '7_answered_choices': JSON.stringify(answered) },
    replies: {
      '7_user_info': { intro: '住在海边' },
      '7_profile_draft': { intro: '写到一半', before: { intro: '住在海边' } },
    },
  });
  let arrive = (_info: object) => {};
  server.info = new Promise((resolve) => {
    arrive = resolve;
  });
  const { controller: editor } = openController(() => new ProfileEditController(services, vi.fn()));
  await vi.waitFor(() => expect(editor.profile).toBeDefined());
  // Gives the editor time to work through the stored data, so that the server's reply comes after
  // it.
  await new Promise((resolve) => setTimeout(resolve, 20));
  arrive({ ...stored, intro: '住在海边' });
  await vi.waitFor(() => expect(editor.profile!.intro).toBe('写到一半'));
});

it('a save takes nothing back that another phone has saved meanwhile', async () => {
  const { editor, saves, server } = await startEditor();
  await editor.load();
  editor.change({ height: 180 });
  // Between loading and saving, another phone changes both fields. The request must have its
  // nickname, which wasn't edited here, but the height of 180 that was.
  server.info = Promise.resolve({ ...stored, nickname: '小满', height: 170 });
  await editor.save();
  expect(saves[0]).toMatchObject({ nickname: '小满', height: 180 });
});

it('whoever saves just as the line is gone isn’t told to try again: it holds', async () => {
  // Makes it look as if the user has just tapped. The stub is global, so it is removed when the
  // test ends.
  vi.stubGlobal('navigator', { userActivation: { isActive: true } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const { editor, leave, server } = await startEditor();
  await editor.load();
  editor.change({ height: 180 });
  overlay.closeToast();
  server.info = Promise.reject(new ConnectError('', Code.Unavailable));
  // The promise is already rejected before the editor asks for it. This handler prevents a report
  // of an unhandled rejection, and the editor still sees the failure.
  server.info.catch(() => {});
  await editor.save();
  expect(leave).toHaveBeenCalledOnce();
  // A message could also appear a little later. Without the wait, the check would pass too early.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(overlay.toast).toBeUndefined();
});

it('a face that is found only after the save counts, too, unless the server refuses', async () => {
  const { services, editor, saves, server } = await startEditor();
  await editor.load();
  // `find` decides when the late search for a face ends. Until then the save has gone out with
  // `isFace: false`.
  let find = (_isFound: boolean) => {};
  const late = new Promise<boolean>((resolve) => {
    find = resolve;
  });
  vi.mocked(checkAvatarFace).mockReturnValue({ waitForFace: async () => false, wasFoundLate: () => late });
  editor.setAvatar(await services.device.files.add(new Blob(['face'])));
  await editor.save();
  const shown = vi.fn();
  mutationQueueOf(services).subscribe('profile', shown);
  // The first correction is refused, so subscribers must finally be told `isFace: false` again. It
  // isn't in `saves`, since refused requests aren't recorded there.
  server.refuses = true;
  void submitLateFace(services, { waitForFace: async () => false, wasFoundLate: async () => true });
  await vi.waitFor(() => expect(shown).toHaveBeenLastCalledWith(7, { isFace: false }, true));
  server.refuses = false;
  // Now the search of the save itself succeeds, and the server accepts the correction as the
  // second request.
  find(true);
  await vi.waitFor(() => expect(saves.map(({ isFace }) => isFace)).toEqual([false, true]));
});

it('a photo that was uploaded once is not sent again, and without one nothing is saved', async () => {
  const { services, editor, saves, server } = await startEditor();
  await editor.load();
  const photo = await services.device.files.add(new Blob(['face']));
  const { path } = photo;
  editor.setAvatar(photo);
  // Only the first upload fails. The profile isn't sent without its photo, and the editor keeps
  // the local path for another attempt.
  vi.mocked(uploadImage).mockRejectedValueOnce(new Error('The network went'));
  await editor.save();
  expect([saves.length, editor.profile?.avatar]).toEqual([0, path]);
  server.refuses = true;
  await editor.save();
  server.refuses = false;
  await editor.save();
  // Three saves need two uploads: the failed one and the one before the refusal. The third save
  // uses the result of the second.
  expect(uploadImage).toHaveBeenCalledTimes(2);
  expect(saves[0]).toMatchObject({ avatar: 'quon-audit-test/ui/new.jpg', isFace: true });
  expect(peopleOf(services).get(7).nickname).toBe('浩然');
  editor.close();
  // Closing the editor also removes the local file, but not necessarily at once, hence the
  // polling.
  await expect.poll(() => services.device.files.find(path)).toBeUndefined();
});

it('a nickname that is too short is told, not sent', async () => {
  const { editor, saves } = await startEditor();
  await editor.load();
  // One character, while the message asks for at least two.
  editor.change({ nickname: '满' });
  await editor.save();
  expect([saves.length, overlay.toast?.text]).toEqual([0, '昵称长度不能小于2个字']);
});

it('a photo that the album cannot take costs no other one, nor does one that another phone has put there', async () => {
  const { services, albums, server } = await startEditor();
  const album = privateAlbumOf(services);
  const [first, second] = stored.privateAlbum as [string, string];
  const added = 'quon-audit-test/ui/new.jpg';
  const { path } = await services.device.files.add(new Blob(['one']));
  const shown = () => album.photos.map(({ picture }) => picture);
  // The query after the address differs between replies for the same photo. The test uses this to
  // check that photos are recognized without it.
  album.merge([`${first}?signed=1`], FROM_CACHE);
  // He may have left the album by now.
  for (const error of [new ConnectError('', Code.Unavailable), new Error('The network went')]) {
    overlay.closeToast();
    vi.mocked(uploadImage).mockRejectedValue(error);
    await album.add(path);
    expect(album.photos.at(-1)).toEqual({ picture: path, hasFailed: true });
    expect(overlay.toast?.text).toBe('照片未能存入隐私相册，请在相册中重试');
  }
  vi.mocked(uploadImage).mockResolvedValue(added);
  album.merge([`${first}?signed=2`, second], nextTimestamp());
  // The album has the address with "signed=2" by now, yet the older one still removes the photo.
  // The request contains only the second photo: the failed local one isn't sent.
  await album.remove(`${first}?signed=1`);
  expect(albums.at(-1)!.privateAlbum).toEqual([second]);

  // Taken before the upload, so the merge with this timestamp counts as an older reply. It doesn't
  // know the new photo and must not remove it. The newer reply below then replaces the local path
  // with the uploaded address.
  const requestedAt = nextTimestamp();
  await album.retry(path);
  expect(albums.at(-1)!.privateAlbum).toEqual([second, added]);
  album.merge([second], requestedAt);
  expect(shown()).toEqual([second, path]);
  album.merge([second, added], nextTimestamp());
  // When the server refuses the removal, the photo must be back in its old place.
  server.refuses = true;
  await album.remove(second);
  expect(shown()).toEqual([second, added]);
});

it('a photo that is removed while it is uploaded does not come back', async () => {
  const { services, albums } = await startEditor();
  const album = privateAlbumOf(services);
  const { path } = await services.device.files.add(new Blob(['one']));
  // Not awaited, so that the removal happens while the photo is still being added. Afterwards
  // there must be neither a tile nor a request.
  const adding = album.add(path);
  await album.remove(path);
  await adding;
  expect([album.photos, albums]).toEqual([[], []]);
});

/** It waits on its tile, and the app is ended. */
async function addWithoutLine() {
  const { services, albums, server } = await startEditor();
  const { path } = await services.device.files.add(new Blob(['one']));
  // Replaces only the session, while the storage of the device stays. The album of the new session
  // thus shows what a restarted app would find.
  const restart = () => {
    services.currentUser.session = new SessionScope();
    return privateAlbumOf(services);
  };
  overlay.closeToast();
  server.isAway = true;
  void privateAlbumOf(services).add(path);
  await new Promise((resolve) => setTimeout(resolve, 20));
  // Being offline is not a failure: no message appears, no upload is attempted, and the tile isn't
  // marked as failed.
  expect([overlay.toast, vi.mocked(uploadImage).mock.calls]).toEqual([undefined, []]);
  expect(restart().photos).toEqual([{ picture: path, hasFailed: false }]);
  server.isAway = false;
  return { services, albums, path, restart };
}

it('a photo that is added without a line waits for it, also when the app is ended', async () => {
  const { services, albums, restart } = await addWithoutLine();
  // Continues the stored submissions, as after a start. The album that is sent has the two photos
  // of the server and the new one.
  await submissionsOf(services).resume([albumPhotoSubmission]);
  expect(albums.at(-1)?.privateAlbum).toHaveLength(3);
  // Nothing is merged into this album, so a photo here could only be one that is still waiting.
  expect(restart().photos).toEqual([]);
});

it.each([
  ['can’t be uploaded', () => vi.mocked(uploadImage).mockRejectedValueOnce(new Error('The network went'))],
  ['was added days ago', () => vi.setSystemTime(Date.now() + 2 * 24 * 60 * 60_000)],
])('a photo of an earlier run that %s keeps its tile, and its user hears of it', async (_, happen) => {
  // Only the date is faked. Real timers must go on, because `addWithoutLine` waits with
  // `setTimeout`.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const { services, albums, path, restart } = await addWithoutLine();
  // Must come after the photo was added, so that the failure or the two days fall between adding
  // and resuming.
  happen();
  await submissionsOf(services).resume([albumPhotoSubmission]);
  expect([albums, overlay.toast?.text]).toEqual([[], '照片未能存入隐私相册，请在相册中重试']);
  const album = restart();
  expect(album.photos).toEqual([{ picture: path, hasFailed: true }]);
  // A retry by the user works in both cases: the upload fails only once, and the age of the photo
  // no longer matters.
  await album.retry(path);
  expect(albums.at(-1)?.privateAlbum).toHaveLength(3);
});

it('a photo whose upload was cut off by the end of the app is in the album after the next start', async () => {
  const { services, albums } = await startEditor();
  const { path } = await services.device.files.add(new Blob(['one']));
  // This upload never ends, as if the app was closed during it. Later uploads succeed again.
  vi.mocked(uploadImage).mockReturnValueOnce(new Promise(() => {}));
  void privateAlbumOf(services).add(path);
  // The session may be replaced only once the upload has begun. Otherwise the test would cover a
  // photo that is still waiting.
  await vi.waitFor(() => expect(uploadImage).toHaveBeenCalled());
  services.currentUser.session = new SessionScope();
  await submissionsOf(services).resume([albumPhotoSubmission]);
  await vi.waitFor(() => expect(albums.at(-1)?.privateAlbum).toHaveLength(3));
  expect(submissionsOf(services).hasPending).toBe(false);
});

// In the last row, three fields and at most four photos count: 5 + 5 × (3 + 4) = 40.
it.each([
  [{}, 0, 5],
  [{ intro: '你好' }, 0, 15],
  [{ height: 180, language: [1], mbti: Mbti.INTJ }, 7, 40],
])('a profile with %o and %i photos is filled in by %i percent', (told, photos, percent) => {
  expect(profileCompletion(create(GetInfoReplySchema, told), photos)).toBe(percent);
});

// Case doesn't matter, and the word is returned as it is in the list: "SMS" gives "sm". An emoji
// made of several joined characters is matched as a whole.
it.each([
  ['我有 SMS 短信', 'sm'],
  ['qq 或 zy', 'zy'],
  ['👨‍🌾', '👨‍🌾'],
  ['周末徒步', undefined],
])('in %j the banned word is %j', (text, word) => {
  expect(bannedWordIn(text)).toBe(word);
});

it('the way to a city leads from its country, by its whole name only', async () => {
  const regions = await worldRegions();
  const pathTo = (name: string) => findRegionPath(regions, name).map((area) => area.name);
  expect(pathTo('深圳')).toEqual(['中国', '广东', '深圳']);
  expect(pathTo('深圳市')).toEqual([]);
  expect(pathTo('卢森堡')).toEqual(['卢森堡']);
});

it.each([
  ['LON', ['英国', '英格兰', '伦敦']],
  ['MAN', ['英国', '英格兰', '曼彻斯特']],
  ['MAN', ['牙买加', '曼彻斯特']],
  ['5', ['中国', '广西', '北海']],
  ['2', ['中国', '吉林', '吉林']],
  ['440300', ['中国', '广东', '深圳']],
])(
  'of the areas with the name of the city where the user is, the one with its code %s is offered',
  async (districtCode, path) => {
    const { services } = await startTestApp({
      preferences: { location_latitude: 51.5, location_longtitude: -0.12 },
      backEnd: (router) =>
        router.service(Online, {
          getCityByGeo: () => ({ cityName: path.at(-1), districtCode }),
          getAdminCodeByGeo: () => ({ name: path[0] }),
        }),
    });
    expect((await locatedRegion(services)).map(({ name }) => name)).toEqual(path);
  },
);

it('a photo that is still uploaded when its user logs out doesn’t get into the album of the next one', async () => {
  const { services, albums } = await startEditor();
  const { path } = await services.device.files.add(new Blob(['one']));
  // The user logs out and a new session begins during the upload, which then still succeeds. Its
  // result belongs to the old session and must be dropped.
  vi.mocked(uploadImage).mockImplementationOnce(async () => {
    await services.currentUser.session.end(services.reportError);
    services.currentUser.session = new SessionScope();
    return 'quon-audit-test/ui/new.jpg';
  });
  await privateAlbumOf(services).add(path);
  // Lets queued changes go out first, so that an empty list means more than that nothing was sent
  // yet.
  await mutationQueueOf(services).flush();
  expect(albums).toEqual([]);
});

it('a photo that is chosen twice for the album is in it once, also after a restart, and gone when it is removed', async () => {
  const { services, albums } = await startEditor();
  const album = privateAlbumOf(services);
  album.merge(stored.privateAlbum, FROM_CACHE);
  const { path } = await services.device.files.add(new Blob(['one']));
  await Promise.all([album.add(path), album.add(path)]);
  // A second upload of the same file would get this other address and show up as a fourth photo.
  vi.mocked(uploadImage).mockResolvedValue('quon-audit-test/ui/newer.jpg');
  await album.add(path);
  expect(album.photos).toHaveLength(3);

  services.currentUser.session = new SessionScope();
  const later = privateAlbumOf(services);
  const photos = albums.at(-1)!.privateAlbum;
  later.merge(photos, nextTimestamp());
  // The new session knows the photo only by its uploaded address, yet adding the same file must
  // not duplicate it.
  await later.add(path);
  expect(later.photos).toHaveLength(3);
  await later.remove(photos.at(-1)!);
  expect(albums.at(-1)!.privateAlbum).toEqual(stored.privateAlbum);
  // After the removal the file counts as new again, so it can be added once more: two stored
  // photos and this one.
  await later.add(path);
  expect(later.photos).toHaveLength(3);
});

it('a photo that was removed from the album isn’t there at the next start, before the server has answered', async () => {
  const { services } = await startEditor();
  const [first, second] = stored.privateAlbum as [string, string];
  privateAlbumOf(services).merge(stored.privateAlbum, FROM_CACHE);
  await privateAlbumOf(services).remove(first);
  services.currentUser.session = new SessionScope();
  // The cached list is older than the removal and still has the photo, with another query as well.
  // It must stay hidden nevertheless.
  privateAlbumOf(services).merge([`${first}?signed=0`, second], FROM_CACHE);
  expect(privateAlbumOf(services).photos.map(({ picture }) => picture)).toEqual([second]);
});
