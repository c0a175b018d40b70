import { Code, ConnectError } from '@connectrpc/connect';
import { vi } from 'vitest';
import {
  FriendshipPurpose,
  Login,
  type UpdateAlbumReq,
  type UpdateInfoReq,
  User,
} from '@/api/schema/gen/user/v1/user_pb';
import { startTestApp } from '@/start/startTestApp';
import { ProfileEditController } from './ProfileEditController';

export const serverProfile = {
  nickname: '浩然',
  avatar: 'https://cdn.example/a.jpg',
  language: [143],
  friendshipPurpose: [FriendshipPurpose.FriendPurposeHidden, FriendshipPurpose.Friends],
  privateAlbum: ['https://cdn.example/1.jpg', 'https://cdn.example/2.jpg'],
};

/**
 * For tests: starts the app with a profile editor and a fake server. `server` controls its responses. `saves`
 * and `albums` contain the accepted updates of the profile and of the private album.
 */
export async function startTestEditor(storage: { preferences?: object; replies?: object } = {}) {
  const saves: UpdateInfoReq[] = [];
  const albums: UpdateAlbumReq[] = [];
  const server = {
    isUnreachable: false,
    refusesUpdates: false,
    profile: Promise.resolve(serverProfile) as Promise<object>,
  };
  const checkUpdate = () => {
    if (server.refusesUpdates) throw new ConnectError('不行', Code.FailedPrecondition);
  };
  const { services } = await startTestApp({
    // Some API calls are throttled per session. A new token starts without a delay.
    preferences: { token: crypto.randomUUID(), ...storage.preferences },
    replies: { profile: { userId: 7, imUid: 'quon-7' }, ...storage.replies },
    backEnd: (router) => {
      router.service(Login, {
        getPublicKey() {
          if (server.isUnreachable) throw new ConnectError('', Code.Unavailable);
          return {};
        },
      });
      router.service(User, {
        getInfo: () => server.profile,
        getBanInfoList: () => ({}),
        getProfile: () => ({ userId: 7, imUid: 'quon-7', nickname: '浩然' }),
        updateInfo(request) {
          checkUpdate();
          saves.push(request);
          return {};
        },
        updateAlbum(request) {
          checkUpdate();
          albums.push(request);
          server.profile = Promise.resolve({ ...serverProfile, privateAlbum: request.privateAlbum });
          return {};
        },
      });
    },
  });
  const leave = vi.fn();
  const editor = new ProfileEditController(services, leave);
  return { services, editor, leave, saves, albums, server };
}
