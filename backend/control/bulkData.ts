import { randomUUID } from 'node:crypto';
import { imUidOf } from '../accounts/users';
import type { Backend } from '../backend';
import { MINUTE, SECOND } from '../clock';
import { textContent } from '../im/textContent';

/** Adds copies of a chat's messages, spread evenly over the time since the chat's last message. */
export function addMessages({ messenger, now }: Backend, one: number, other: number, count: number): void {
  const { chats } = messenger;
  const originals = [...chats.log.messagesIn(chats.roomOf(imUidOf(one), imUidOf(other)))];
  const latest = originals.at(-1);
  if (!latest) return;
  const interval = (now() / SECOND - latest.time) / count;
  for (let n = 1; n <= count; n++) {
    const { from, to, content } = originals[n % originals.length]!;
    const time = Math.floor(latest.time + n * interval);
    chats.sendUnchecked(from, { to, content, clientMsgNo: randomUUID(), time });
  }
}

/**
 * Creates `chatCount` users who have each written to the receiver. Each chat is a minute older than the
 * previous one.
 */
export function addChats(
  { users, messenger, now }: Backend,
  receiver: number,
  chatCount: number,
  messagesPerChat: number,
): void {
  const to = imUidOf(receiver);
  for (let chat = 1; chat <= chatCount; chat++) {
    const { id } = users.create(now(), { profileComplete: true });
    users.patchProfile(id, { nickname: `用户${chat}` });
    const time = Math.floor((now() - chat * MINUTE) / SECOND);
    for (let n = 1; n <= messagesPerChat; n++) {
      const content = JSON.stringify(textContent(`第${n}条消息`));
      messenger.chats.sendUnchecked(imUidOf(id), { to, content, clientMsgNo: randomUUID(), time });
    }
  }
}

/** Publishes copies of existing posts, spread evenly over the time since the latest post. */
export function addPosts({ posts, now }: Backend, count: number): void {
  const originals = posts.newest().filter((post) => !post.sourceId);
  const latest = originals[0];
  if (!latest) return;
  const interval = (now() - latest.at) / count;
  for (let n = 1; n <= count; n++) {
    const { id, at, ...post } = originals[n % originals.length]!;
    posts.add(post, latest.at + n * interval);
  }
}
