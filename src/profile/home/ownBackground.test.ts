/*
 * Tests changing and removing the signed-in user's cover picture against a test app with a fake
 * back end. Picking, cropping and uploading are mocked, while the mutation queue and the `people`
 * store are real. The tests therefore cover what reaches the server, and what the page shows
 * before and after its answer.
 */
import { Code, ConnectError } from '@connectrpc/connect';
import { expect, it, vi } from 'vitest';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { createDeferred } from '@/app/createDeferred';
import { navigator } from '@/app/navigation/Navigator';
import { SessionScope } from '@/app/session/SessionScope';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import type { GalleryAsset } from '@/device/gallery';
import { cropImageForUpload } from '@/media/cropImageForUpload';
import { pickPhoto } from '@/media/pickPhoto';
import { uploadImage } from '@/media/upload/uploadImage';
import { peopleOf } from '@/people/People';
import { startTestApp } from '@/test/startTestApp';
import { changeBackground, removeBackground } from './ownBackground';

vi.mock('@/media/pickPhoto', () => ({ pickPhoto: vi.fn() }));
vi.mock('@/media/cropImageForUpload', () => ({ cropImageForUpload: vi.fn() }));
vi.mock('@/media/upload/uploadImage', () => ({ uploadImage: vi.fn() }));

it.each([
  ['is saved after its upload', { logsOut: false, savedPictures: ['ui/beach.jpg'] }],
  ['isn’t given to another user who logs in during the upload', { logsOut: true, savedPictures: [] }],
])('a new cover picture %s', async (_, { logsOut, savedPictures }) => {
  const saved: string[] = [];
  // The `vipLevel` is needed because `pickBackground` returns no picture for users who aren't
  // members.
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7', vipLevel: 1 } },
    backEnd: (router) =>
      router.service(User, {
        updateBackground({ backgroundImage }) {
          saved.push(backgroundImage);
          return {};
        },
      }),
  });
  const { currentUser, device } = services;
  const picture = { ...(await device.files.add(new Blob(['beach']))), width: 750, height: 898 };
  // An empty asset is enough, because the mocked cropping ignores it and returns `picture`.
  vi.mocked(pickPhoto).mockResolvedValue({} as GalleryAsset);
  vi.mocked(cropImageForUpload).mockResolvedValue(picture);
  // Simulates a logout in the middle of the upload. The signal is read before the session is
  // replaced, so the upload rejects with the reason of the session in which it began.
  vi.mocked(uploadImage).mockImplementation(async () => {
    if (!logsOut) return 'ui/beach.jpg';
    const { requestSignal } = currentUser;
    currentUser.session.abort();
    currentUser.session = new SessionScope();
    throw requestSignal.reason;
  });
  await changeBackground(services);
  // Waits for anything still queued, so that an empty `saved` really means that nothing was sent.
  await mutationQueueOf(services).flush();
  expect(saved).toEqual(savedPictures);
});

it('a removed cover picture disappears immediately, and reappears if the server refuses', async () => {
  // Holds back the server's answer, so that the test can look at the state in between.
  const response = createDeferred<object>();
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd: (router) => router.service(User, { updateBackground: () => response.promise }),
  });
  const people = peopleOf(services);
  people.merge({ userId: 7, backgroundImage: 'old.jpg' });
  // Not awaited yet, because it waits for the confirmation dialog, which the next line closes with
  // `true`.
  const removing = removeBackground(services);
  navigator.close(navigator.top!, true);
  await vi.waitFor(() => expect(people.get(7).backgroundImage).toBe(''));
  response.reject(new ConnectError('现在不行', Code.FailedPrecondition));
  // This resolves despite the refusal, because `whileLoading` shows errors instead of passing them
  // on.
  await removing;
  expect(people.get(7).backgroundImage).toBe('old.jpg');
});
