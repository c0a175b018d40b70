import { runInAction } from 'mobx';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { NetworkFault } from '@/api/client/FaultyNetwork';
import { FeedComment, FeedPost } from '@/api/client/feed';
import { ImChannel } from '@/api/client/im';
import { User } from '@/api/client/user';
import { Comment, Post, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { User as ImUser } from '@/api/schema/gen/im/v1/im_pb';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { User as UserService } from '@/api/schema/gen/user/v1/user_pb';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import type { ProfileChanges } from '@/app/sync/mutations';
import { photoKey } from '@/app/sync/photoKey';
import { ChatModel } from '@/chat/model/ChatModel';
import { personChat } from '@/chat/model/chatKinds';
import { postStoreOf } from '@/feed/store/postStoreOf';
import type { TextContent } from '@/im/contents';
import { AppWorld, eventually, type Person, PhoneStorage, type TestApp } from '@/im/service/testWorld';
import { pinsOf } from '@/map/stores';
import { conversationsOf } from '@/messages/conversations/ConversationList';
import { peopleOf } from '@/people/People';
import { PostComments } from '@/post/comments/PostComments';
import { privateAlbumOf } from '@/profile/album/PrivateAlbum';
import { ProfileEditController } from '@/profile/edit/ProfileEditController';
import { UserHomeController } from '@/profile/home/UserHomeController';
import { switchesOf } from '@/settings/switches/AccountSwitches';

/** Ann uses the app, and Ben is the other user. */
interface Scene {
  world: AppWorld;
  ann: Person;
  ben: Person;
  /** Ben's post. */
  postId: number;
  /** Ann's comment on Ben's post. */
  commentId: number;
  ownPostId: number;
}

/**
 * A user's action must take effect on their phone, on their next phone and for others, even if the app is killed
 * right after it, the phone is offline, the reply gets lost, or an older reply arrives after the action. `readState`
 * asks the server for news and returns what the phone then shows.
 */
interface Action {
  act(app: TestApp, scene: Scene): unknown;
  readState(app: TestApp, scene: Scene): Promise<unknown>;
  expected: unknown;
  /** What Ben's phone shows afterwards, if the action concerns him. */
  partner?: { readState: Action['readState']; expected: unknown };
}

const chatWith = ({ uid }: Person) => ({ channelId: uid, channelType: 1 });

/** Syncs a chat and returns the texts of its visible messages and the unread counts. */
async function readChat({ im }: TestApp, channel: ReturnType<typeof chatWith>) {
  await im.conversations.syncConversations(() => {});
  await im.messages.syncMessageExtras(channel);
  const { messages } = await im.messages.syncChannelMessages(channel);
  const shown = messages.filter(({ extra }) => !extra.revoke).map(({ body }) => (body as TextContent).text);
  const listed = await im.conversations.getAll();
  return { shown, unread: listed.map(({ unreadCount }) => unreadCount) };
}

/** Fetches a person and returns what the phone then knows. */
async function readPerson({ services }: TestApp, { uid: imUid }: Person) {
  const people = peopleOf(services);
  await people.mergeReply(ImChannel.getInfo(imUid), ({ remark, user }) => [{ ...user, imUid, remark }]);
  return people.getByImUid(imUid);
}

const actions: Record<string, Action> = {
  'reading a chat': {
    act: ({ im }, { ben }) => im.markRead(chatWith(ben)),
    readState: async (app, { ben }) => (await readChat(app, chatWith(ben))).unread,
    expected: [0],
  },
  'recalling a message': {
    act: async ({ im }, { ben }) =>
      im.mutations.recall((await im.conversations.getConversation(chatWith(ben)))!.lastMessage!),
    readState: async (app, { ben }) => (await readChat(app, chatWith(ben))).shown,
    expected: ['hello'],
    partner: {
      readState: async (app, { ann }) => (await readChat(app, chatWith(ann))).shown,
      expected: ['hello'],
    },
  },
  'deleting a message for oneself': {
    act: async ({ im }, { ben }) =>
      im.mutations.delete((await im.conversations.getConversation(chatWith(ben)))!.lastMessage!),
    readState: async (app, { ben }) => (await readChat(app, chatWith(ben))).shown,
    expected: ['hello'],
    partner: {
      readState: async (app, { ann }) => (await readChat(app, chatWith(ann))).shown,
      expected: ['hello', 'goodbye'],
    },
  },
  'deleting a chat': {
    act: ({ services }, { ben }) => conversationsOf(services).delete(chatWith(ben)),
    readState: async (app, { ben }) => {
      await conversationsOf(app.services).load();
      return readChat(app, chatWith(ben));
    },
    expected: { shown: [], unread: [] },
  },
  'clearing a chat': {
    act: ({ services }, { ben }) => {
      const chat = new ChatModel(services, personChat, { channelId: ben.uid, leave: () => {} });
      return chat.actions.clearAll();
    },
    readState: async (app, { ben }) => (await readChat(app, chatWith(ben))).shown,
    expected: [],
    partner: {
      readState: async (app, { ann }) => (await readChat(app, chatWith(ann))).shown,
      expected: ['hello', 'goodbye'],
    },
  },
  'liking a post': {
    act: ({ services }, { postId }) => postStoreOf(services).like(postId, true),
    readState: async ({ services }, { postId }) => {
      const posts = postStoreOf(services);
      await posts.loadDetail(postId);
      const { like, likeCount } = posts.post(postId)!;
      return [like, likeCount];
    },
    expected: [true, 1],
    partner: {
      readState: async (_, { postId }) => (await FeedPost.getDetail(postId))?.likeCount,
      expected: 1,
    },
  },
  'blocking a user': {
    act: ({ services }, { ben }) => peopleOf(services).block(ben.id),
    readState: async (app, { ben }) => (await readPerson(app, ben)).isBlocking,
    expected: true,
  },
  'setting a user’s alias': {
    act: ({ services }, { ben }) => peopleOf(services).setAlias(ben.id, '老本'),
    readState: async (app, { ben }) => (await readPerson(app, ben)).alias,
    expected: '老本',
  },
  'hiding from the map': {
    act: ({ services }) => switchesOf(services).turn('hiddenMap', true),
    readState: async ({ services }) => {
      await switchesOf(services).refresh();
      return switchesOf(services).isOn('hiddenMap');
    },
    expected: true,
  },
  'making a post private': {
    act: ({ services }, { ownPostId }) =>
      postStoreOf(services).changeSetting(ownPostId, 'visible', PostVisible.PRIVATE),
    readState: async ({ services }, { ownPostId }) => {
      const posts = postStoreOf(services);
      await posts.loadDetail(ownPostId);
      return posts.post(ownPostId)!.visible;
    },
    expected: PostVisible.PRIVATE,
    partner: {
      readState: async (_, { ownPostId }) => (await FeedPost.getDetail(ownPostId))?.content,
      expected: '',
    },
  },
  'deleting a post': {
    act: ({ services }, { ownPostId }) => postStoreOf(services).delete(ownPostId),
    readState: async ({ services }, { ownPostId }) => {
      const posts = postStoreOf(services);
      const page = await posts.load(FeedPost.getListBySelf(20, 0));
      return page?.list.some(({ postId }) => postId === ownPostId && !posts.isHidden(postId));
    },
    expected: false,
    partner: {
      readState: async (_, { ownPostId }) => (await FeedPost.getDetail(ownPostId))?.status,
      expected: PostStatus.RECYCLED_BY_AUTHOR,
    },
  },
  'deleting a comment': {
    act: ({ services }, { commentId }) =>
      mutationQueueOf(services).mutate('commentDeletion', commentId, true, false),
    readState: async ({ services }, { postId }) => {
      const comments = new PostComments(services, postId);
      await comments.start();
      comments.close();
      return comments.list.items.length;
    },
    expected: 0,
    partner: {
      readState: async (_, { postId }) => (await FeedComment.getCommentList(postId, 0))?.list.length,
      expected: 0,
    },
  },
  'opening the private album to a user': {
    act: ({ services }, { ben }) => mutationQueueOf(services).mutate('albumAccess', ben.id, true, false),
    readState: async ({ services }, { ben }) => {
      const home = new UserHomeController(services, { userId: ben.id });
      await home.load();
      return home.homepage?.allowedAlbumPermission;
    },
    expected: true,
    partner: {
      readState: async (_, { ann }) => (await User.getHomepage(ann.id))?.albumPermission,
      expected: true,
    },
  },
  'turning off a pin on the map': {
    act: ({ services }) => {
      const pins = pinsOf(services);
      pins.setOn(pins.list[0]!, false);
    },
    readState: async ({ services }) => {
      runInAction(() => {
        services.currentUser.profile.shadowCount = 1;
      });
      await pinsOf(services).load();
      return pinsOf(services).list[0]?.isOn;
    },
    expected: false,
  },
  'changing the introduction': {
    act: ({ services }, { ann }) =>
      mutationQueueOf(services).mutate('profile', ann.id, { intro: '周末徒步' }, undefined),
    readState: async ({ services }) => {
      const editor = new ProfileEditController(services, () => {});
      await editor.load();
      return editor.profile?.intro;
    },
    expected: '周末徒步',
  },
  'adding a photo to the private album': {
    act: ({ services }) => {
      const photo = 'https://cdn.quon.test/seed/photos/brook.jpg';
      return mutationQueueOf(services).mutate('albumPhoto', photoKey(photo), photo, '');
    },
    readState: async ({ services }) => {
      await new ProfileEditController(services, () => {}).load();
      return privateAlbumOf(services).photos.length;
    },
    expected: 1,
  },
  'pinning a chat to the top': {
    act: ({ services }, { ben }) => mutationQueueOf(services).mutate('top', ben.uid, true, false),
    readState: async ({ im }, { ben }) => {
      await im.conversations.syncConversations(() => {});
      return (await im.channels.getChannel({ channelId: ben.uid, channelType: 1 }))?.top;
    },
    expected: true,
  },
};

vi.setConfig({ testTimeout: 30_000 });

let scene: Scene;

beforeEach(async () => {
  const world = await AppWorld.start();
  const [ann, ben] = [world.person('安'), world.person('本')];
  const { postId } = await world.call(Post, ben).publish({ content: '早上好' });
  const { postId: ownPostId } = await world.call(Post, ann).publish({ content: '晚安' });
  const { reviews, pins } = world.backend;
  for (const id of [postId, ownPostId]) reviews.decide('post', id, true);
  const { commentId } = await world.call(Comment, ann).publish({ postId, content: '早' });
  const pin = pins.add(ann.id);
  pins.change(ann.id, pin.number, { valid: true, lat: 31.2, lng: 121.4 });
  world.say(ben, ann, 'hello');
  world.say(ann, ben, 'goodbye');
  scene = { world, ann, ben, postId, commentId, ownPostId };
});
afterEach(async () => {
  vi.restoreAllMocks();
  await scene.world.end();
});

/**
 * Collects the timers that start from now on. The returned function stops them, as if the app were killed: in a
 * single process, they would go on.
 */
function trackTimers() {
  const begin = globalThis.setTimeout;
  const timers: NodeJS.Timeout[] = [];
  const spy = vi.spyOn(globalThis, 'setTimeout').mockImplementation(((...args: Parameters<typeof begin>) => {
    const timer = begin(...args);
    timers.push(timer);
    return timer;
  }) as typeof begin);
  return () => {
    spy.mockRestore();
    for (const timer of timers) clearTimeout(timer);
  };
}

async function actWithFault(fault: NetworkFault, { act, readState, expected }: Action): Promise<TestApp> {
  const { world, ann } = scene;
  const phoneStorage = new PhoneStorage();
  const app = await world.startApp(ann, { phoneStorage });
  await readState(app, scene);
  app.network.fault = fault;
  if (fault === 'replies delayed') {
    const reading = readState(app, scene);
    await eventually(() => expect(app.network.hasDelayedReplies).toBe(true));
    app.network.fault = undefined;
    void act(app, scene);
    await mutationQueueOf(app.services).flush();
    app.network.repair();
    expect(await reading).toEqual(expected);
    return app;
  }
  if (fault === 'killed') {
    const kill = trackTimers();
    void act(app, scene);
    await new Promise(setImmediate);
    kill();
    await app.im.connection.disconnect(false);
    const next = await world.startApp(ann, { phoneStorage });
    await mutationQueueOf(next.services).flush();
    return next;
  }
  void act(app, scene);
  await mutationQueueOf(app.services).flush();
  app.network.repair();
  await mutationQueueOf(app.services).flush();
  return app;
}

describe.each(Object.entries(actions))('%s', (_, action) => {
  it.each<NetworkFault>(['killed', 'offline', 'replies lost', 'replies delayed'])(
    'takes effect on all phones despite this fault: %s',
    async (fault) => {
      const { world, ann, ben } = scene;
      // Another phone of the user, which has the state from before the action.
      const phoneStorage = new PhoneStorage();
      const earlier = await world.startApp(ann, { phoneStorage });
      await action.readState(earlier, scene);
      await earlier.im.connection.disconnect(false);
      const app = await actWithFault(fault, action);
      expect(await action.readState(app, scene)).toEqual(action.expected);
      await app.im.connection.disconnect(false);
      const second = await world.startApp(ann, { phoneStorage });
      expect(await action.readState(second, scene)).toEqual(action.expected);
      const { partner } = action;
      if (partner)
        expect(await partner.readState(await world.startApp(ben), scene)).toEqual(partner.expected);
    },
  );
});

/** Ann changes something while her phone is offline, and then changes it differently on another device. */
interface Conflict extends Pick<Action, 'act' | 'readState' | 'expected'> {
  actOnOtherDevice(scene: Scene): Promise<unknown>;
}

const setVisible = (visible: PostVisible): Action['act'] => {
  return ({ services }, { ownPostId }) => postStoreOf(services).changeSetting(ownPostId, 'visible', visible);
};
const setVisibleOnOtherDevice = (visible: PostVisible): Conflict['actOnOtherDevice'] => {
  return ({ world, ann, ownPostId: postId }) => world.call(Post, ann).modifyVisible({ postId, visible });
};
const { readState: readPost } = actions['making a post private']!;

const saveOnOtherDevice = (changes: ProfileChanges): Conflict['actOnOtherDevice'] => {
  return async ({ world, ann }) => {
    const { $typeName, ...profile } = await world.call(UserService, ann).getInfo({});
    await world.call(UserService, ann).updateInfo({ ...profile, ...changes });
  };
};

const conflicts: Record<string, Conflict> = {
  'keeps a post private if the other device has hidden it from more people': {
    act: setVisible(PostVisible.ONLY_FOLLOWERS),
    actOnOtherDevice: setVisibleOnOtherDevice(PostVisible.PRIVATE),
    readState: readPost,
    expected: PostVisible.PRIVATE,
  },
  'makes a post private if the other device has hidden it from fewer people': {
    act: setVisible(PostVisible.PRIVATE),
    actOnOtherDevice: setVisibleOnOtherDevice(PostVisible.ONLY_FOLLOWERS),
    readState: readPost,
    expected: PostVisible.PRIVATE,
  },
  'keeps the alias that was set on the other device': {
    act: ({ services }, { ben }) => peopleOf(services).setAlias(ben.id, '老本'),
    actOnOtherDevice: ({ world, ann, ben }) =>
      world.call(ImUser, ann).setRemark({ toUid: ben.uid, remark: '小本' }),
    readState: actions['setting a user’s alias']!.readState,
    expected: '小本',
  },
  'keeps a pin off the map if the other device has removed it': {
    act: ({ services }) => {
      const pins = pinsOf(services);
      return pins.place(pins.list[0]!, { latitude: 30.2, longitude: 120.1 });
    },
    actOnOtherDevice: async ({ world, ann }) => {
      const [pin] = world.backend.pins.of(ann.id);
      await world.call(Product, ann).updateShadowLocation({ shadowNumber: pin!.number });
    },
    readState: async (app, scene) => {
      await actions['turning off a pin on the map']!.readState(app, scene);
      return pinsOf(app.services).list[0]?.position;
    },
    expected: undefined,
  },
  'keeps the nickname of the other device, and adds the new introduction': {
    async act({ services }, { ann }) {
      const save = (changes: ProfileChanges, before: ProfileChanges) =>
        mutationQueueOf(services).mutate('profile', ann.id, changes, before);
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
  'keeps the avatar of the other device, and adds the new cover': {
    act: ({ services }, { world, ann }) => {
      const pictures = {
        avatar: 'seed/photos/autumn-hills.jpg',
        backgroundImage: 'seed/photos/brook-cover.jpg',
      };
      world.backend.users.patchProfile(ann.id, pictures);
      const changes = [
        { avatar: 'seed/photos/dahlia.jpg', isFace: true, backgroundImage: 'seed/photos/dahlia.jpg' },
        {
          avatar: `${pictures.avatar}?signed=1`,
          isFace: false,
          backgroundImage: `${pictures.backgroundImage}?signed=1`,
        },
      ] as const;
      return mutationQueueOf(services).mutate('profile', ann.id, ...changes);
    },
    actOnOtherDevice: saveOnOtherDevice({ avatar: 'seed/photos/forest-brook.jpg' }),
    readState: async () => {
      const { avatar, isFace, backgroundImage } = (await User.getInfo())!;
      return [photoKey(avatar), isFace, photoKey(backgroundImage)];
    },
    expected: ['forest-brook.jpg', false, 'dahlia.jpg'],
  },
};

it.each(Object.entries(conflicts))('after offline changes on two devices: %s', async (_, rivalry) => {
  const { world, ann } = scene;
  const phoneStorage = new PhoneStorage();
  const app = await world.startApp(ann, { phoneStorage });
  await rivalry.readState(app, scene);
  const kill = trackTimers();
  app.network.fault = 'offline';
  void rivalry.act(app, scene);
  await mutationQueueOf(app.services).flush();
  kill();
  await app.im.connection.disconnect(false);
  await rivalry.actOnOtherDevice(scene);
  const next = await world.startApp(ann, { phoneStorage });
  await mutationQueueOf(next.services).flush();
  expect(await rivalry.readState(next, scene)).toEqual(rivalry.expected);
});
