import { afterEach, beforeEach, expect, vi } from 'vitest';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import type { PageController } from '@/app/navigation/Layer';
import { openController } from '@/app/navigation/testPage';
import { ChannelType } from '@/im/client/store/records';
import { ann, eventually, startWorldForEachTest, type TestApp, world } from '@/test/testWorld';

/** The app of Ann, who receives the notices. */
export let app: TestApp;
const openPages: { end(): void }[] = [];

/** Starts a back end and Ann's app before each test, and stops both afterwards. */
export function startAppForEachTest(): void {
  startWorldForEachTest();
  beforeEach(async () => {
    app = await world.startApp(ann);
  });
  afterEach(() => {
    for (const page of openPages.splice(0)) page.end();
  });
}

/** Opens a page with this controller until the end of the test. */
export function openPage<C extends PageController>(create: (signal: AbortSignal) => C) {
  const page = openController(create);
  openPages.push(page);
  return page;
}

export async function unreadIn(channelId: string): Promise<number | undefined> {
  const channel = { channelId, channelType: ChannelType.person };
  return (await app.im.conversations.getConversation(channel))?.unreadCount;
}

export const untilUnreadIs = (channelId: string, count: number) =>
  eventually(async () => expect(await unreadIn(channelId)).toBe(count));

/** Publishes and approves a post by Ann. */
export async function publishPost(content: string): Promise<number> {
  const { postId } = await world.client(Post, ann).publish({ content });
  world.backend.reviews.decide('post', String(postId), true);
  return postId;
}

/** Hides the app, and shows it again two hours later. */
export function returnAfterTwoHours(whileHidden = () => {}): void {
  app.enterState('hidden');
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 2 * 60 * 60_000);
  whileHidden();
  app.enterState('resumed');
}
