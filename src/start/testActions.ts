/*
 * Defines user actions for tests of whether a change reaches the server, with a starting scene and
 * a way to stop timers. `openScene` fills a new back end with two users, their posts, a comment, a
 * pin and two messages. An entry's `act` runs in Ann's app; `readState` then fetches the data
 * again and returns a value to compare with `expected`. The expected values rely on exactly that
 * scene, so changing it can break entries.
 */
import { runInAction } from 'mobx';
import { vi } from 'vitest';
import { FeedComment, FeedPost } from '@/api/client/feed';
import { ImChannel } from '@/api/client/im';
import { User } from '@/api/client/user';
import { Comment, Post, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { photoKey } from '@/app/sync/photoKey';
import { ChatModel } from '@/chat/model/ChatModel';
import { personChat } from '@/chat/model/chatKinds';
import { postStoreOf } from '@/feed/store/postStoreOf';
import type { TextContent } from '@/im/contents';
import { pinsOf } from '@/map/stores';
import { conversationsOf } from '@/messages/conversations/ConversationList';
import { peopleOf } from '@/people/People';
import { PostComments } from '@/post/comments/PostComments';
import { ownAlbumOf } from '@/profile/album/OwnAlbum';
import { ProfileEditController } from '@/profile/edit/ProfileEditController';
import { UserHomeController } from '@/profile/home/UserHomeController';
import { switchesOf } from '@/settings/switches/AccountSwitches';
import { AppWorld, type Person, type TestApp } from '@/test/testWorld';

/** Ann uses the app, and Ben is the other user. */
export interface Scene {
  world: AppWorld;
  ann: Person;
  ben: Person;
  /** Ben's post. */
  postId: number;
  /** Ann's comment on Ben's post. */
  commentId: number;
  /**
   * Ann's post, for the actions that only make sense on a post of her own.
   */
  ownPostId: number;
}

/**
 * An action that must take effect on all of the user's devices, even if the app is killed or the network
 * fails. `readState` refreshes the data from the server and returns what the app shows.
 */
export interface Action {
  /**
   * Some entries return a promise and others, such as the pin, return nothing, so the result
   * doesn't tell when the server has the change.
   */
  act(app: TestApp, scene: Scene): unknown;
  readState(app: TestApp, scene: Scene): Promise<unknown>;
  /**
   * Can be an array or an object, so compare it by content, not by identity.
   */
  expected: unknown;
  /** What Ben's phone shows afterwards, if the action affects Ben. */
  partner?: { readState: Action['readState']; expected: unknown };
}

/**
 * The other person's uid is the channel id, so one chat has two addresses: Ann's app finds it
 * under Ben's uid, and Ben's app under Ann's.
 */
const chatWith = ({ uid }: Person) => ({ channelId: uid, channelType: 1 });

/** Syncs a chat and returns the texts of its visible messages and the unread counts. */
async function readChat({ im }: TestApp, channel: ReturnType<typeof chatWith>) {
  await im.conversations.syncConversations(() => {});
  // Recalls are marked in a message's `extra`, which the filter below reads.
  await im.messages.syncMessageExtras(channel);
  const { messages } = await im.messages.syncChannelMessages(channel);
  const shown = messages.filter(({ extra }) => !extra.revoke).map(({ body }) => (body as TextContent).text);
  // Covers the whole chat list, not just `channel`. The scene has one chat, so Ann gets `[0]`
  // after reading it and `[]` after deleting it.
  const listed = await im.conversations.getAll();
  return { shown, unread: listed.map(({ unreadCount }) => unreadCount) };
}

/** Fetches a person's data and returns what the app has stored. */
async function readPerson({ services }: TestApp, { uid: imUid }: Person) {
  const people = peopleOf(services);
  // The reply goes through the shared people store, so the caller gets what the app would show.
  // `imUid` and `remark` follow the spread and so win over fields of the same name in `user`.
  await people.mergeReply(ImChannel.getInfo(imUid), ({ remark, user }) => [{ ...user, imUid, remark }]);
  return people.getByImUid(imUid);
}

/**
 * `satisfies` checks the entries against `Action` but keeps their exact types, so the names stay
 * known to the compiler.
 */
export const actions = {
  'reading a chat': {
    act: ({ im }, { ben }) => im.markRead(chatWith(ben)),
    readState: async (app, { ben }) => (await readChat(app, chatWith(ben))).unread,
    expected: [0],
  },
  'recalling a message': {
    // The last message is Ann's own 'goodbye', so recalling it leaves 'hello' on both phones. The
    // conversation must already be in the app, because a missing one makes this throw.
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
      // Ben keeps both messages, because this deletion affects only Ann's side, unlike a recall.
      readState: async (app, { ann }) => (await readChat(app, chatWith(ann))).shown,
      expected: ['hello', 'goodbye'],
    },
  },
  'deleting a chat': {
    act: ({ services }, { ben }) => conversationsOf(services).delete(chatWith(ben)),
    readState: async (app, { ben }) => {
      // `act` deletes through this list, so it is reloaded too, before `readChat` syncs the
      // messages.
      await conversationsOf(app.services).load();
      return readChat(app, chatWith(ben));
    },
    expected: { shown: [], unread: [] },
  },
  'clearing a chat': {
    act: ({ services }, { ben }) => {
      const chat = new ChatModel(services, personChat, ben.uid);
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
      // The scene has no likes, so Ann's makes the count 1. A like that was counted twice would
      // show as 2.
      const { like, likeCount } = posts.post(postId)!;
      return [like, likeCount];
    },
    expected: [true, 1],
    partner: {
      // Ignores the app it is given. `FeedPost` calls the gateway, which only the app opened last
      // can do, so Ben's app must be opened after Ann's.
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
      // The post counts as shown if the server lists it and the store hasn't removed it. Without a
      // page the result is `undefined`, not `false`, so a failed load doesn't pass for a deletion.
      return page?.list.some(({ postId }) => postId === ownPostId && !posts.isRemovedFromLists(postId));
    },
    expected: false,
    partner: {
      // The post's detail can still be fetched after the deletion; its status shows what happened.
      readState: async (_, { ownPostId }) => (await FeedPost.getDetail(ownPostId))?.status,
      expected: PostStatus.RECYCLED_BY_AUTHOR,
    },
  },
  'deleting a comment': {
    // Goes straight to the mutation queue, with the values before and after. This is the post's
    // only comment, so none remain.
    act: ({ services }, { commentId }) =>
      mutationQueueOf(services).mutate('commentDeletion', commentId, { from: false, to: true }),
    readState: async ({ services }, { postId }) => {
      const comments = new PostComments(services, postId);
      await comments.load();
      comments.close();
      return comments.list.items.length;
    },
    expected: 0,
    partner: {
      readState: async (_, { postId }) => (await FeedComment.getCommentList(postId, 0))?.list.length,
      expected: 0,
    },
  },
  'unlocking the private album for a user': {
    act: ({ services }, { ben }) =>
      mutationQueueOf(services).mutate('albumAccess', ben.id, { from: false, to: true }),
    readState: async ({ services }, { ben }) => {
      const home = new UserHomeController(services, { userId: ben.id });
      await home.load();
      return home.profile.details?.allowedAlbumPermission;
    },
    expected: true,
    partner: {
      // Ann grants the access under Ben's id, and Ben sees it on Ann's homepage.
      readState: async (_, { ann }) => (await User.getHomepage(ann.id))?.albumPermission,
      expected: true,
    },
  },
  'hiding a pin on the map': {
    act: ({ services }) => {
      const pins = pinsOf(services);
      // Doesn't load the pins itself, so the list must already hold Ann's pin when `act` runs.
      pins.setOn(pins.list[0]!, false);
    },
    readState: async ({ services }) => {
      // The app loads pins only if the profile says that the user has some. These tests don't load the profile.
      runInAction(() => {
        // Matches the one pin that `openScene` adds.
        services.currentUser.profile.shadowCount = 1;
      });
      await pinsOf(services).load();
      return pinsOf(services).list[0]?.isOn;
    },
    expected: false,
  },
  'changing the introduction': {
    act: ({ services }, { ann }) =>
      mutationQueueOf(services).mutate('profile', ann.id, { to: { intro: '周末徒步' } }),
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
      return mutationQueueOf(services).mutate('albumPhoto', photoKey(photo), { from: '', to: photo });
    },
    readState: async ({ services }) => {
      // The editor itself is dropped: its load is awaited, and then the photos are counted in the
      // album store.
      await new ProfileEditController(services, () => {}).load();
      return ownAlbumOf(services).photos.length;
    },
    expected: 1,
  },
  'pinning a chat to the top': {
    // Keyed by Ben's `uid`, like the channel read below, and not by his `id`.
    act: ({ services }, { ben }) =>
      mutationQueueOf(services).mutate('top', ben.uid, { from: false, to: true }),
    readState: async ({ im }, { ben }) => {
      await im.conversations.syncConversations(() => {});
      return (await im.channels.getChannel({ channelId: ben.uid, channelType: 1 }))?.top;
    },
    expected: true,
  },
} satisfies Record<string, Action>;

/**
 * The caller owns the returned world and must call its `end`, or the server keeps running.
 */
export async function openScene(): Promise<Scene> {
  const world = await AppWorld.start();
  const [ann, ben] = [world.person('安'), world.person('本')];
  const { postId } = await world.client(Post, ben).publish({ content: '早上好' });
  const { postId: ownPostId } = await world.client(Post, ann).publish({ content: '晚安' });
  const { reviews, pins } = world.backend;
  // Approves both posts before Ann comments on Ben's.
  for (const id of [postId, ownPostId]) reviews.decide('post', id, true);
  const { commentId } = await world.client(Comment, ann).publish({ postId, content: '早' });
  const pin = pins.add(ann.id);
  pins.change(ann.id, pin.number, { valid: true, lat: 31.2, lng: 121.4 });
  world.say(ben, ann, 'hello');
  // Must stay the last message: the recall and deletion entries act on the last one and expect
  // 'hello' to remain.
  world.say(ann, ben, 'goodbye');
  return { world, ann, ben, postId, commentId, ownPostId };
}

/**
 * Records the timers that start from now on. The returned function stops them, as if the app had been killed.
 */
export function trackTimers() {
  // Saved before the spy is installed. Inside the mock, the global `setTimeout` would be the mock
  // itself and recurse without end.
  const begin = globalThis.setTimeout;
  const timers: NodeJS.Timeout[] = [];
  const spy = vi.spyOn(globalThis, 'setTimeout').mockImplementation(((...args: Parameters<typeof begin>) => {
    const timer = begin(...args);
    timers.push(timer);
    return timer;
  }) as typeof begin);
  return () => {
    // Timers that start after this use the real function and aren't stopped.
    spy.mockRestore();
    // The list also holds timers that have fired, for which clearing does nothing.
    for (const timer of timers) clearTimeout(timer);
  };
}
