/*
 * Checks that what a user does takes effect despite network faults or a killed app, and that it is
 * merged properly with a rival change from another phone. The rows in `actions` and `rivalries`
 * supply the deed, the way to look at the result and the expected value, while `actIn` and the
 * last test play through the trouble. `beforeEach` builds a world with Ann, Ben, posts, a comment,
 * a pin and two messages, and the rows rely on exactly this content. A phone's memory is its
 * `PhoneStorage`: passing the same one to `startApp` again means the same phone.
 */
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

/** Ann does something, and Ben is her partner in it. */
interface Scene {
  world: AppWorld;
  ann: Person;
  ben: Person;
  /** By Ben. */
  postId: number;
  /** By Ann, under it. */
  commentId: number;
  /**
   * By Ann. The rows about visibility and about deleting a post use this one.
   */
  ownPostId: number;
}

/**
 * What a user does, holds: on his phone, on his next one, and for others, whether the app was killed right then, the
 * phone had no network, the answer was lost, or an older answer came after it. Each row says how it is done, how a
 * phone learns of it (it asks the back end, and tells what it then shows), and what it must show.
 */
interface Action {
  /**
   * The tests don't await the result, because it may stay pending for as long as the network has a
   * fault.
   */
  act(app: TestApp, scene: Scene): unknown;
  /**
   * Has to send at least one request. With `replies delayed`, `actIn` waits until a reply to it is
   * being held back.
   */
  look(app: TestApp, scene: Scene): Promise<unknown>;
  /**
   * Compared with `toEqual`, first on the phone that acted and then on Ann's other phone.
   */
  shows: unknown;
  /** What Ben's phone learns, where that is anything. */
  partner?: { look: Action['look']; shows: unknown };
}

/**
 * Each side knows the chat by the other's `uid`: Ann's phone asks for `chatWith(ben)` and Ben's
 * for `chatWith(ann)`.
 */
const chatWith = ({ uid }: Person) => ({ channelId: uid, channelType: 1 });

/** What the phone has of the chat with Ben, once it has asked for news: each text that still shows, and what is unread. */
async function lookIntoChat({ im }: TestApp, channel: ReturnType<typeof chatWith>) {
  await im.conversations.syncConversations(() => {});
  await im.messages.syncMessageExtras(channel);
  const { messages } = await im.messages.syncChannelMessages(channel);
  // Leaves out messages that were taken back. If `goodbye` is revoked, `hello` and `goodbye`
  // become `['hello']`.
  const shown = messages.filter(({ extra }) => !extra.revoke).map(({ body }) => (body as TextContent).text);
  const listed = await im.conversations.getAll();
  // `unread` has one entry for each listed chat. A single chat that has been read gives `[0]`, and
  // an empty list gives `[]`.
  return { shown, unread: listed.map(({ unreadCount }) => unreadCount) };
}

/** What the phone has of somebody, once it has asked for news. */
async function lookAt({ services }: TestApp, { uid: imUid }: Person) {
  const people = peopleOf(services);
  // The callback shapes the reply into a user entry and adds `imUid` and the alias, so that the
  // entry can be found by the same `imUid` below.
  await people.mergeReply(ImChannel.getInfo(imUid), ({ remark, user }) => [{ ...user, imUid, remark }]);
  return people.getByImUid(imUid);
}

const actions: Record<string, Action> = {
  'reads a chat': {
    act: ({ im }, { ben }) => im.markRead(chatWith(ben)),
    look: async (app, { ben }) => (await lookIntoChat(app, chatWith(ben))).unread,
    shows: [0],
  },
  'takes a message back': {
    // The last message is Ann's own `goodbye`. `!` is justified because `actIn` calls `look`
    // before the deed, which loads the conversation.
    act: async ({ im }, { ben }) =>
      im.mutations.recall((await im.conversations.getConversation(chatWith(ben)))!.lastMessage!),
    look: async (app, { ben }) => (await lookIntoChat(app, chatWith(ben))).shown,
    shows: ['hello'],
    partner: {
      look: async (app, { ann }) => (await lookIntoChat(app, chatWith(ann))).shown,
      shows: ['hello'],
    },
  },
  'deletes a message for himself': {
    act: async ({ im }, { ben }) =>
      im.mutations.delete((await im.conversations.getConversation(chatWith(ben)))!.lastMessage!),
    look: async (app, { ben }) => (await lookIntoChat(app, chatWith(ben))).shown,
    shows: ['hello'],
    partner: {
      // Unlike a message that is taken back, one that Ann deletes for herself must stay on Ben's
      // phone.
      look: async (app, { ann }) => (await lookIntoChat(app, chatWith(ann))).shown,
      shows: ['hello', 'goodbye'],
    },
  },
  'deletes a chat': {
    act: ({ services }, { ben }) => conversationsOf(services).delete(chatWith(ben)),
    look: async (app, { ben }) => {
      await conversationsOf(app.services).load();
      return lookIntoChat(app, chatWith(ben));
    },
    shows: { shown: [], unread: [] },
  },
  'clears a chat': {
    act: ({ services }, { ben }) => {
      // The model exists for this one call. No page is open, so `leave` has nothing to do.
      const chat = new ChatModel(services, personChat, { channelId: ben.uid, leave: () => {} });
      return chat.actions.clearAll();
    },
    // Compares just the messages. Whether the emptied chat is still listed isn't checked, in
    // contrast to a deleted chat.
    look: async (app, { ben }) => (await lookIntoChat(app, chatWith(ben))).shown,
    shows: [],
    partner: {
      look: async (app, { ann }) => (await lookIntoChat(app, chatWith(ann))).shown,
      shows: ['hello', 'goodbye'],
    },
  },
  'likes a post': {
    act: ({ services }, { postId }) => postStoreOf(services).like(postId, true),
    look: async ({ services }, { postId }) => {
      const posts = postStoreOf(services);
      await posts.loadDetail(postId);
      // Read from the store after loading, so the row checks what the app would show and not the
      // bare reply.
      const { like, likeCount } = posts.post(postId)!;
      return [like, likeCount];
    },
    shows: [true, 1],
    partner: {
      // The count must be exactly 1. After `replies lost` the like may be sent a second time, and
      // it must not count twice.
      look: async (_, { postId }) => (await FeedPost.getDetail(postId))?.likeCount,
      shows: 1,
    },
  },
  'blocks somebody': {
    act: ({ services }, { ben }) => peopleOf(services).block(ben.id),
    look: async (app, { ben }) => (await lookAt(app, ben)).isBlocking,
    shows: true,
  },
  'gives somebody another name': {
    act: ({ services }, { ben }) => peopleOf(services).setAlias(ben.id, '老本'),
    look: async (app, { ben }) => (await lookAt(app, ben)).alias,
    shows: '老本',
  },
  'hides from the map': {
    act: ({ services }) => switchesOf(services).turn('hiddenMap', true),
    look: async ({ services }) => {
      await switchesOf(services).refresh();
      return switchesOf(services).isOn('hiddenMap');
    },
    shows: true,
  },
  'lets only himself see a post': {
    act: ({ services }, { ownPostId }) =>
      postStoreOf(services).set(ownPostId, 'visible', PostVisible.PRIVATE),
    look: async ({ services }, { ownPostId }) => {
      const posts = postStoreOf(services);
      await posts.loadDetail(ownPostId);
      return posts.post(ownPostId)!.visible;
    },
    shows: PostVisible.PRIVATE,
    partner: {
      // A missing post would give undefined here and fail the comparison, so the server must still
      // answer Ben with a post.
      look: async (_, { ownPostId }) => (await FeedPost.getDetail(ownPostId))?.content,
      shows: '',
    },
  },
  'deletes a post': {
    act: ({ services }, { ownPostId }) => postStoreOf(services).delete(ownPostId),
    look: async ({ services }, { ownPostId }) => {
      const posts = postStoreOf(services);
      const page = await posts.load(FeedPost.getListBySelf(20, 0));
      // A post counts as gone if the page lacks it or the store hides it. With `replies delayed`,
      // the old page can still contain it, and then `isHidden` has to make the result false.
      // Without a page the result is undefined, which fails the test.
      return page?.list.some(({ postId }) => postId === ownPostId && !posts.isHidden(postId));
    },
    shows: false,
    partner: {
      look: async (_, { ownPostId }) => (await FeedPost.getDetail(ownPostId))?.status,
      shows: PostStatus.RECYCLED_BY_AUTHOR,
    },
  },
  'deletes a comment': {
    act: ({ services }, { commentId }) =>
      mutationQueueOf(services).mutate('commentDeletion', commentId, true, false),
    look: async ({ services }, { postId }) => {
      const comments = new PostComments(services, postId);
      await comments.start();
      comments.close();
      // Ann's comment is the only one under the post, so nothing may be left.
      return comments.list.items.length;
    },
    shows: 0,
    partner: {
      look: async (_, { postId }) => (await FeedComment.getCommentList(postId, 0))?.list.length,
      shows: 0,
    },
  },
  'opens his album to somebody': {
    act: ({ services }, { ben }) => mutationQueueOf(services).mutate('albumAccess', ben.id, true, false),
    look: async ({ services }, { ben }) => {
      const home = new UserHomeController(services, { userId: ben.id });
      await home.load();
      return home.homepage?.allowedAlbumPermission;
    },
    shows: true,
    partner: {
      // The same permission seen from the other side: Ann reads `allowedAlbumPermission` on Ben's
      // homepage, and Ben reads `albumPermission` on hers.
      look: async (_, { ann }) => (await User.getHomepage(ann.id))?.albumPermission,
      shows: true,
    },
  },
  'turns his pin on the map off': {
    act: ({ services }) => {
      const pins = pinsOf(services);
      // Relies on the list that the first `look` has loaded. Without it there would be no first
      // pin.
      pins.turn(pins.list[0]!, false);
    },
    look: async ({ services }) => {
      // The pin was added directly in the back end, so the count in the profile is set by hand
      // before the pins load. `runInAction` is MobX's way to change observable state outside an
      // action.
      runInAction(() => {
        services.currentUser.profile.shadowCount = 1;
      });
      await pinsOf(services).load();
      return pinsOf(services).list[0]?.isOn;
    },
    shows: false,
  },
  'says something else of himself': {
    act: ({ services }, { ann }) =>
      mutationQueueOf(services).mutate('profile', ann.id, { intro: '周末徒步' }, undefined),
    look: async ({ services }) => {
      const editor = new ProfileEditController(services, () => {});
      await editor.load();
      return editor.profile?.intro;
    },
    shows: '周末徒步',
  },
  'puts an uploaded photo into his album': {
    act: ({ services }) => {
      const photo = 'https://cdn.quon.test/seed/photos/brook.jpg';
      // The change is filed under the photo's key instead of its full address.
      return mutationQueueOf(services).mutate('albumPhoto', photoKey(photo), photo, '');
    },
    look: async ({ services }) => {
      // The editor is needed just for loading. The photos are then counted in the album that
      // belongs to `services`.
      await new ProfileEditController(services, () => {}).load();
      return privateAlbumOf(services).photos.length;
    },
    shows: 1,
  },
  'puts a chat on top': {
    act: ({ services }, { ben }) => mutationQueueOf(services).mutate('top', ben.uid, true, false),
    look: async ({ im }, { ben }) => {
      await im.conversations.syncConversations(() => {});
      return (await im.channels.getChannel({ channelId: ben.uid, channelType: 1 }))?.top;
    },
    shows: true,
  },
};

// One case can start five apps in a row: the earlier phone, the acting one, its restart, the other
// phone again and Ben's. That can exceed Vitest's default of 5 s.
vi.setConfig({ testTimeout: 30_000 });

let scene: Scene;

beforeEach(async () => {
  const world = await AppWorld.start();
  const [ann, ben] = [world.person('安'), world.person('本')];
  const { postId } = await world.call(Post, ben).publish({ content: '早上好' });
  const { postId: ownPostId } = await world.call(Post, ann).publish({ content: '晚安' });
  const { reviews, pins } = world.backend;
  // Both posts are approved before Ann comments and before any app looks at them.
  for (const id of [postId, ownPostId]) reviews.decide('post', id, true);
  const { commentId } = await world.call(Comment, ann).publish({ postId, content: '早' });
  const pin = pins.add(ann.id);
  // Gives the pin a place on the map, so that turning it off or moving it is a real change.
  pins.change(ann.id, pin.number, { valid: true, lat: 31.2, lng: 121.4 });
  // The order matters: Ann's `goodbye` has to be the last message, because two rows act on
  // `lastMessage`. Ben's `hello` gives her something to read.
  world.say(ben, ann, 'hello');
  world.say(ann, ben, 'goodbye');
  scene = { world, ann, ben, postId, commentId, ownPostId };
});
// If a test fails before it calls the function from `killable`, the spy on `setTimeout` is still
// in place. It is removed here before the world ends.
afterEach(async () => {
  vi.restoreAllMocks();
  await scene.world.end();
});

/** All that an app has begun ends with it: in one process, its timers would go on. */
function killable() {
  // Keeps the real function. If the mock called `globalThis.setTimeout` instead, it would call
  // itself without end.
  const begin = globalThis.setTimeout;
  const timers: NodeJS.Timeout[] = [];
  const spy = vi.spyOn(globalThis, 'setTimeout').mockImplementation(((...args: Parameters<typeof begin>) => {
    const timer = begin(...args);
    timers.push(timer);
    return timer;
  }) as typeof begin);
  return () => {
    // The spy goes first, so timers started from now on are real and belong to the next app.
    // Clearing a timer that has already fired does nothing, so the list needs no upkeep.
    spy.mockRestore();
    for (const timer of timers) clearTimeout(timer);
  };
}

/**
 * Plays through one kind of trouble and returns the app in which the result must show: the same
 * app, or after `killed` a new one on the same storage.
 */
async function actIn(trouble: NetworkFault, { act, look, shows }: Action): Promise<TestApp> {
  const { world, ann } = scene;
  const phoneStorage = new PhoneStorage();
  const app = await world.startApp(ann, { phoneStorage });
  // Fills the phone with the state from before the deed. Rows that use a first pin or a last
  // message depend on it.
  await look(app, scene);
  app.network.fault = trouble;
  if (trouble === 'replies delayed') {
    // This request leaves before the deed, so its reply describes the old state. The next line
    // waits until that reply is held back.
    const looking = look(app, scene);
    await eventually(() => expect(app.network.hasDelayedReplies).toBe(true));
    // New requests now pass, while the reply from before is still held. The deed can thus reach
    // the server first.
    app.network.fault = undefined;
    void act(app, scene);
    await mutationQueueOf(app.services).flush();
    // Releases the old reply, which arrives after the deed. The look that asked for it must show
    // the new state all the same.
    app.network.repair();
    expect(await looking).toEqual(shows);
    return app;
  }
  if (trouble === 'killed') {
    const kill = killable();
    void act(app, scene);
    // Lets one turn of the event loop pass, so that promise steps that are already due can run.
    // Whatever the next app is to know about the deed must be in `phoneStorage` by then.
    await new Promise(setImmediate);
    kill();
    // Clearing the timers doesn't close the connection, so that is done separately.
    await app.im.connection.disconnect(false);
    const next = await world.startApp(ann, { phoneStorage });
    await mutationQueueOf(next.services).flush();
    return next;
  }
  // Covers `offline` and `replies lost`. The first `flush` makes its attempt during the fault, and
  // the second one repeats after the repair what is still open. With lost replies the server may
  // have carried out the deed already, so the repetition must not change the result.
  void act(app, scene);
  await mutationQueueOf(app.services).flush();
  app.network.repair();
  await mutationQueueOf(app.services).flush();
  return app;
}

// Each row runs once for each of the four faults, so a new row adds four tests.
describe.each(Object.entries(actions))('whoever %s', (_, action) => {
  it.each<NetworkFault>(['killed', 'offline', 'replies lost', 'replies delayed'])(
    'has done it: %s',
    async (trouble) => {
      const { world, ann, ben } = scene;
      // The other phone has lain there with what it knew before.
      const phoneStorage = new PhoneStorage();
      const earlier = await world.startApp(ann, { phoneStorage });
      await action.look(earlier, scene);
      await earlier.im.connection.disconnect(false);
      const app = await actIn(trouble, action);
      expect(await action.look(app, scene)).toEqual(action.shows);
      await app.im.connection.disconnect(false);
      // Starts with the outdated state from `earlier` and has to replace it with what the server
      // says.
      const second = await world.startApp(ann, { phoneStorage });
      expect(await action.look(second, scene)).toEqual(action.shows);
      const { partner } = action;
      // Ben's app starts after the deed and without a storage from an earlier run.
      if (partner) expect(await partner.look(await world.startApp(ben), scene)).toEqual(partner.shows);
    },
  );
});

/** Ann chooses something without a network, and something else on another phone before the first one is heard. */
interface Rivalry extends Pick<Action, 'act' | 'look' | 'shows'> {
  /**
   * Acts as Ann directly on the server, without an app, and so without her first phone knowing.
   */
  actElsewhere(scene: Scene): Promise<unknown>;
}

const setVisible = (visible: PostVisible): Action['act'] => {
  return ({ services }, { ownPostId }) => postStoreOf(services).set(ownPostId, 'visible', visible);
};
const setVisibleElsewhere = (visible: PostVisible): Rivalry['actElsewhere'] => {
  return ({ world, ann, ownPostId: postId }) => world.call(Post, ann).modifyVisible({ postId, visible });
};
/**
 * `actions` is typed as a record with arbitrary keys, hence the `!`. Renaming that row would break
 * this line when the tests load.
 */
const { look: lookAtPost } = actions['lets only himself see a post']!;

const saveElsewhere = (changes: ProfileChanges): Rivalry['actElsewhere'] => {
  return async ({ world, ann }) => {
    // The server takes a complete profile, so the fields that aren't meant to change are sent back
    // as they were just read.
    const { $typeName, ...profile } = await world.call(UserService, ann).getInfo({});
    await world.call(UserService, ann).updateInfo({ ...profile, ...changes });
  };
};

const rivalries: Record<string, Rivalry> = {
  'a post that is hidden from all by now': {
    act: setVisible(PostVisible.ONLY_FOLLOWERS),
    actElsewhere: setVisibleElsewhere(PostVisible.PRIVATE),
    look: lookAtPost,
    shows: PostVisible.PRIVATE,
  },
  'a post that is hidden from some by now, but he hides it from all': {
    act: setVisible(PostVisible.PRIVATE),
    actElsewhere: setVisibleElsewhere(PostVisible.ONLY_FOLLOWERS),
    look: lookAtPost,
    shows: PostVisible.PRIVATE,
  },
  'somebody who has another alias by now': {
    act: ({ services }, { ben }) => peopleOf(services).setAlias(ben.id, '老本'),
    actElsewhere: ({ world, ann, ben }) =>
      world.call(ImUser, ann).setRemark({ toUid: ben.uid, remark: '小本' }),
    look: actions['gives somebody another name']!.look,
    shows: '小本',
  },
  'a pin that is off the map by now': {
    act: ({ services }) => {
      const pins = pinsOf(services);
      return pins.place(pins.list[0]!, { latitude: 30.2, longitude: 120.1 });
    },
    actElsewhere: async ({ world, ann }) => {
      const [pin] = world.backend.pins.of(ann.id);
      await world.call(Product, ann).updateShadowLocation({ shadowNumber: pin!.number });
    },
    look: async (app, scene) => {
      // Borrowed for loading the pins. Its answer, whether the pin is on, isn't used here.
      await actions['turns his pin on the map off']!.look(app, scene);
      return pinsOf(app.services).list[0]?.position;
    },
    shows: undefined,
  },
  'a profile whose nickname is another by now': {
    // The two saves touch different fields: the first sets the introduction, and the second just
    // turns 安 into 安安, as its introduction is equal before and after. The server has 安妮 by then,
    // not 安, so that nickname must survive while the introduction is still taken over.
    async act({ services }, { ann }) {
      const save = (changes: ProfileChanges, before: ProfileChanges) =>
        mutationQueueOf(services).mutate('profile', ann.id, changes, before);
      await save({ intro: '周末徒步' }, { intro: '' });
      await save({ nickname: '安安', intro: '周末徒步' }, { nickname: '安', intro: '周末徒步' });
    },
    actElsewhere: saveElsewhere({ nickname: '安妮' }),
    look: async ({ services }) => {
      const editor = new ProfileEditController(services, () => {});
      await editor.load();
      return [editor.profile?.nickname, editor.profile?.intro];
    },
    shows: ['安妮', '周末徒步'],
  },
  'a profile whose avatar is another by now': {
    act: ({ services }, { world, ann }) => {
      const pictures = {
        avatar: 'seed/photos/autumn-hills.jpg',
        backgroundImage: 'seed/photos/brook-cover.jpg',
      };
      // Puts known pictures into the back end, which the old values below refer to.
      world.backend.users.patchProfile(ann.id, pictures);
      // The new values come first and the old ones second, in the order that `mutate` expects. The
      // cover is still `brook-cover.jpg` on the server, apart from `?signed=1`, so it may become
      // `dahlia.jpg`. The avatar has been replaced with `forest-brook.jpg`, so neither the new
      // avatar nor `isFace: true` may be applied.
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
    actElsewhere: saveElsewhere({ avatar: 'seed/photos/forest-brook.jpg' }),
    look: async () => {
      // Takes the profile from the server's reply. `photoKey` leaves the file names, so
      // differences in the rest of the address don't matter.
      const { avatar, isFace, backgroundImage } = (await User.getInfo())!;
      return [photoKey(avatar), isFace, photoKey(backgroundImage)];
    },
    shows: ['forest-brook.jpg', false, 'dahlia.jpg'],
  },
};

it.each(Object.entries(rivalries))('a phone that nobody heard meets %s', async (_, rivalry) => {
  const { world, ann } = scene;
  const phoneStorage = new PhoneStorage();
  const app = await world.startApp(ann, { phoneStorage });
  // The phone must know the state from before, as the rival change is judged against it.
  await rivalry.look(app, scene);
  // Tracking starts before the deed, so that the timers of the deed are caught as well.
  const kill = killable();
  app.network.fault = 'offline';
  void rivalry.act(app, scene);
  // The attempt fails for lack of a network, so the change remains unsent when the app is killed.
  await mutationQueueOf(app.services).flush();
  kill();
  await app.im.connection.disconnect(false);
  // Happens while Ann's first phone is off, so the server knows this change before it hears of the
  // older one.
  await rivalry.actElsewhere(scene);
  const next = await world.startApp(ann, { phoneStorage });
  // Sends the change left over from the first run. Only then does the look below show how the two
  // were merged.
  await mutationQueueOf(next.services).flush();
  expect(await rivalry.look(next, scene)).toEqual(rivalry.shows);
});
