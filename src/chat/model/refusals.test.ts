/*
 * Checks which text key the app picks to explain why a message wasn't delivered. A test arranges a
 * reason for refusal, sends from Ann's chat with Ben, and passes the newest message to
 * `newestRefusal`, which waits for its final status and asks `refusalText` for the key.
 */
import { describe, expect, it } from 'vitest';
import { MessageStatus } from '@/im/client/store/records';
import { SharePostContent } from '@/im/contents';
import { refusalText } from '@/im/service/refusalText';
import { eventually } from '@/test/testWorld';
import type { ChatModel } from './ChatModel';
import {
  ann,
  ben,
  openChat,
  send,
  startWorldForEachTest,
  textsOf,
  untilNewestHasStatus,
  world,
} from './testChat';

startWorldForEachTest();

describe('a chat explains that a message was refused because', () => {
  /** Waits until the server has refused the newest message, and returns the key of the explanation. */
  const newestRefusal = async ({ messages, partner }: ChatModel) => {
    const { sending, sent } = MessageStatus;
    // Without any message the status is undefined and this check passes at once, so a test must
    // await its send before it calls the helper. `sent` counts as unfinished here.
    await eventually(() => expect([sending, sent]).not.toContain(messages.newest?.status));
    return refusalText(messages.newest!, partner?.person);
  };

  it('the receiver has blocked the user', async () => {
    const chat = openChat(await world.startApp(ann));
    world.backend.relations.blocks.add(ben.id, ann.id);
    await send(chat, 'hello');
    expect(await newestRefusal(chat)).toBe('messageRejected');
    expect(textsOf(chat)).toEqual(['hello']);
  });

  it('the receiver accepts only one message from strangers', async () => {
    const chat = openChat(await world.startApp(ann));
    const { privacy } = world.backend.users.get(ben.id)!;
    // The spread carries over Ben's other privacy settings, because `patch` is handed a whole
    // `privacy` object.
    world.backend.users.patch(ben.id, { privacy: { ...privacy, onlyOneMsgFromStranger: true } });
    await send(chat, 'one');
    // Wait until 'one' is accepted, so that 'two' is the message that exceeds the limit.
    await untilNewestHasStatus(chat, MessageStatus.sent);
    await send(chat, 'two');
    expect(await newestRefusal(chat)).toBe('messageLimit');
    expect(textsOf(chat)).toEqual(['one', 'two']);
  });

  it('the receiver’s account was deleted', async () => {
    const chat = openChat(await world.startApp(ann));
    world.backend.users.patch(ben.id, { deletedAt: Date.now() });
    // `newestRefusal` also hands `partner.person` to `refusalText`, so the partner is refreshed
    // after the account changes and before the send.
    await chat.partner!.refresh();
    await send(chat, 'still there?');
    expect(await newestRefusal(chat)).toBe('userUnavailable');
  });

  it('the message shares a post that was deleted', async () => {
    const chat = openChat(await world.startApp(ann));
    await chat.composer.sendContent(SharePostContent.create({ id: 404 }));
    expect(await newestRefusal(chat)).toBe('sharedGone');
  });
});
