import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';
import { vi } from 'vitest';
import {
  FriendshipPurpose,
  Login,
  type UpdateAlbumReq,
  type UpdateInfoReq,
  User,
} from '@/api/schema/gen/user/v1/user_pb';
import { createDeferred } from '@/app/createDeferred';
import { startTestApp } from '@/test/startTestApp';
import { ProfileEditController } from './ProfileEditController';

export const serverProfile = {
  nickname: '浩然',
  avatar: 'https://cdn.example/a.jpg',
  language: [143],
  friendshipPurpose: [FriendshipPurpose.FriendPurposeHidden, FriendshipPurpose.Friends],
  privateAlbum: ['https://cdn.example/1.jpg', 'https://cdn.example/2.jpg'],
};

/** The data that the phone has stored in an earlier run of the app. */
interface StoredData {
  preferences?: object;
  replies?: object;
}

/**
 * For tests: starts the app with a profile editor and a fake server. `server` controls its responses. `saves`
 * and `albums` contain the updates of the profile and of the private album that the server has accepted.
 */
export async function startTestEditor(storage: StoredData = {}) {
  const saves: UpdateInfoReq[] = [];
  const albums: UpdateAlbumReq[] = [];
  const server = {
    isUnreachable: false,
    /** The number of requests that have failed because the server was unreachable. */
    failedRequests: 0,
    refusesUpdates: false,
    /** The server's response to `getInfo`. Contains all updates that the server has accepted. */
    profile: Promise.resolve<object>(serverProfile),
    /** Delays the profile until the returned function is called. */
    delayProfile(profile: object = serverProfile): () => void {
      const response = createDeferred<object>();
      server.profile = response.promise;
      return () => response.resolve(profile);
    },
  };
  const failIfUnreachable: Interceptor = (next) => (call) => {
    if (!server.isUnreachable) return next(call);
    server.failedRequests++;
    throw new ConnectError('', Code.Unavailable);
  };
  const applyUpdate = (changes: object) => {
    if (server.refusesUpdates) throw new ConnectError('不行', Code.FailedPrecondition);
    server.profile = server.profile.then((profile) => ({ ...profile, ...changes }));
  };
  const { services } = await startTestApp({
    // Use a new session each time, because some API calls are throttled per session.
    preferences: { token: crypto.randomUUID(), ...storage.preferences },
    replies: { profile: { userId: 7, imUid: 'quon-7' }, ...storage.replies },
    backEnd: (router) => {
      const options = { interceptors: [failIfUnreachable] };
      // The app calls this method to check whether the server can be reached.
      router.service(Login, { getPublicKey: () => ({}) }, options);
      router.service(
        User,
        {
          getInfo: () => server.profile,
          getBanInfoList: () => ({}),
          getProfile: () => ({ userId: 7, imUid: 'quon-7', nickname: '浩然' }),
          updateInfo(request) {
            applyUpdate(request);
            saves.push(request);
            return {};
          },
          updateAlbum(request) {
            applyUpdate(request);
            albums.push(request);
            return {};
          },
        },
        options,
      );
    },
  });
  const leave = vi.fn();
  const editor = new ProfileEditController(services, leave);
  return { services, editor, leave, saves, albums, server };
}
