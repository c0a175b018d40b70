/*
 * Checks how a change made offline is merged with a later change from another device. The test
 * lets Ann's app read the state, acts while the network is down, kills the app, changes the same
 * thing through the server, and then restarts the app from the same phone storage. Each entry in
 * `conflicts` supplies the two changes, the way to read the result and the value that must win.
 * `scene` is shared by the hooks and the tests and is created anew for each test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { User } from '@/api/client/user';
import { Post, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { User as ImUser } from '@/api/schema/gen/im/v1/im_pb';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { User as UserService } from '@/api/schema/gen/user/v1/user_pb';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import type { ProfileChanges } from '@/app/sync/mutations';
import { photoKey } from '@/app/sync/photoKey';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { pinsOf } from '@/map/stores';
import { peopleOf } from '@/people/People';
import { ProfileEditController } from '@/profile/edit/ProfileEditController';
import { PhoneStorage } from '@/test/testWorld';
import { type Action, actions, openScene, type Scene, trackTimers } from './testActions';

vi.setConfig({ testTimeout: 30_000 });

let scene: Scene;
beforeEach(async () => {
  scene = await openScene();
});
// Runs after a failed test too, so mocks that are still in place don't reach the next one.
afterEach(async () => {
  vi.restoreAllMocks();
  await scene.world.end();
});

/** Ann changes something while her phone is offline, and then changes it differently on another device. */
interface Conflict extends Pick<Action, 'act' | 'readState' | 'expected'> {
  /**
   * Calls the server directly as Ann, so no second app has to run.
   */
  actOnOtherDevice(scene: Scene): Promise<unknown>;
}

const setVisible = (visible: PostVisible): Action['act'] => {
  return ({ services }, { ownPostId }) => postStoreOf(services).changeSetting(ownPostId, 'visible', visible);
};
const setVisibleOnOtherDevice = (visible: PostVisible): Conflict['actOnOtherDevice'] => {
  return ({ world, ann, ownPostId: postId }) => world.client(Post, ann).modifyVisible({ postId, visible });
};
const { readState: readPost } = actions['making a post private'];

const saveOnOtherDevice = (changes: ProfileChanges): Conflict['actOnOtherDevice'] => {
  return async ({ world, ann }) => {
    // `updateInfo` gets the whole profile, so the current one is read first and the changes are
    // laid over it. `$typeName` is metadata of the message and not a profile field.
    const { $typeName, ...profile } = await world.client(UserService, ann).getInfo({});
    await world.client(UserService, ann).updateInfo({ ...profile, ...changes });
  };
};

const conflicts: Record<string, Conflict> = {
  'a post that the other device made private stays private': {
    act: setVisible(PostVisible.ONLY_FOLLOWERS),
    actOnOtherDevice: setVisibleOnOtherDevice(PostVisible.PRIVATE),
    readState: readPost,
    expected: PostVisible.PRIVATE,
  },
  'a post that was made private offline stays private': {
    act: setVisible(PostVisible.PRIVATE),
    actOnOtherDevice: setVisibleOnOtherDevice(PostVisible.ONLY_FOLLOWERS),
    readState: readPost,
    expected: PostVisible.PRIVATE,
  },
  'an alias that the other device set is kept': {
    act: ({ services }, { ben }) => peopleOf(services).setAlias(ben.id, '老本'),
    actOnOtherDevice: ({ world, ann, ben }) =>
      world.client(ImUser, ann).setRemark({ toUid: ben.uid, remark: '小本' }),
    readState: actions['setting a user’s alias'].readState,
    expected: '小本',
  },
  'a map pin that the other device removed stays removed': {
    act: ({ services }) => {
      const pins = pinsOf(services);
      return pins.place(pins.list[0]!, { latitude: 30.2, longitude: 120.1 });
    },
    actOnOtherDevice: async ({ world, ann }) => {
      const [pin] = world.backend.pins.of(ann.id);
      await world.client(Product, ann).updateShadowLocation({ shadowNumber: pin!.number });
    },
    readState: async (app) => {
      // Called for what it loads. Its result is dropped, and the position is read from the store
      // afterwards.
      await actions['hiding a pin on the map'].readState(app);
      return pinsOf(app.services).list[0]?.position;
    },
    expected: undefined,
  },
  'a new introduction doesn’t undo the other device’s new nickname': {
    // The second save lists the same introduction on both sides, so it changes just the nickname,
    // from 安 to 安安. By the time it arrives, the server has 安妮, which no longer matches `from`. The
    // other device's nickname must therefore stay, while the introduction from the first save is
    // still applied.
    async act({ services }, { ann }) {
      const save = (changes: ProfileChanges, before: ProfileChanges) =>
        mutationQueueOf(services).mutate('profile', ann.id, { from: before, to: changes });
      await save({ intro: '周末徒步' }, { intro: '' });
      await save({ nickname: '安安', intro: '周末徒步' }, { nickname: '安', intro: '周末徒步' });
    },
    actOnOtherDevice: saveOnOtherDevice({ nickname: '安妮' }),
    readState: async ({ services }) => {
      const editor = new ProfileEditController(services, () => {});
      await editor.load();
      return [editor.profile?.nickname, editor.profile?.intro];
    },
    expected: ['安妮', '周末徒步'],
  },
  'a new cover picture doesn’t undo the other device’s new avatar': {
    act: ({ services }, { world, ann }) => {
      const pictures = {
        avatar: 'seed/photos/autumn-hills.jpg',
        backgroundImage: 'seed/photos/brook-cover.jpg',
      };
      // Written straight into the server's data, so the app sends no request for it.
      world.backend.users.patchProfile(ann.id, pictures);
      // The old pictures carry `?signed=1`, but the server's data doesn't. They must still count
      // as the same pictures: the cover is unchanged on the server and becomes `dahlia.jpg`, while
      // the avatar is `forest-brook.jpg` by then and stays, together with its `isFace`.
      const change = {
        from: {
          avatar: `${pictures.avatar}?signed=1`,
          isFace: false,
          backgroundImage: `${pictures.backgroundImage}?signed=1`,
        },
        to: { avatar: 'seed/photos/dahlia.jpg', isFace: true, backgroundImage: 'seed/photos/dahlia.jpg' },
      };
      return mutationQueueOf(services).mutate('profile', ann.id, change);
    },
    actOnOtherDevice: saveOnOtherDevice({ avatar: 'seed/photos/forest-brook.jpg' }),
    readState: async () => {
      // Asks the server instead of a store, and `photoKey` reduces the addresses to file names
      // that can be compared.
      const { avatar, isFace, backgroundImage } = (await User.getInfo())!;
      return [photoKey(avatar), isFace, photoKey(backgroundImage)];
    },
    expected: ['forest-brook.jpg', false, 'dahlia.jpg'],
  },
};

it.each(Object.entries(conflicts))(
  'an offline change is merged with a later change on another device: %s',
  async (_, conflict) => {
    const { world, ann } = scene;
    const phoneStorage = new PhoneStorage();
    const app = await world.startApp(ann, { phoneStorage });
    // The app must know the state from before the change.
    await conflict.readState(app, scene);
    // Called before the action, because `kill` has to cover what the action starts.
    const kill = trackTimers();
    app.network.fault = 'offline';
    // Not awaited, because the action may stay pending while the phone is offline. `flush` lets
    // the queue make its attempt.
    void conflict.act(app, scene);
    await mutationQueueOf(app.services).flush();
    kill();
    await app.im.connection.disconnect();

    // The server hasn't heard of Ann's offline change yet, so this one reaches it first.
    await conflict.actOnOtherDevice(scene);

    // The same `phoneStorage` carries the unsent change into the new app, whose network has no
    // fault.
    const restarted = await world.startApp(ann, { phoneStorage });
    await mutationQueueOf(restarted.services).flush();
    expect(await conflict.readState(restarted, scene)).toEqual(conflict.expected);
  },
);
