import { Code, ConnectError } from '@connectrpc/connect';
import { describe, expect, it, vi } from 'vitest';
import { UserBanType } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { overlay } from '@/ui_kit/feedback/overlay';
import {
  author,
  commentService,
  failRequest,
  guest,
  openLoadedPost,
  setUpPostTests,
  type TestPostOptions,
} from '../openTestPost';
import { PostDetailController } from '../page/PostDetailController';
import { FastReply } from '../reply/FastReply';

setUpPostTests();

const DRAFT_KEY = '7_comment_draft_10';

describe('sending a comment', () => {
  it('adds the comment at the top, and sends only mentions that are still in the text', async () => {
    const publish = vi.fn(commentService.publish!);
    const opened = await openLoadedPost({ service: { publish } });
    const { panel, commentCount, commentIds, tables } = opened;
    const { input } = panel.draft;
    await panel.open();
    input.addMention({ nickname: '阿 澈', userId: 8 });
    input.addMention(guest);
    input.deleteBackward();
    input.append('早');
    await panel.send();
    expect(publish.mock.calls[0]![0]).toMatchObject({ content: '@阿 澈 早', mentions: { '阿 澈': 8 } });
    expect([commentIds()[0], commentCount(), panel.isOpen, input.text]).toEqual([300, 59, false, '']);
    expect(await tables.preferences.keys()).not.toContain(DRAFT_KEY);
  });

  it('adds a reply above the other replies of its comment', async () => {
    const publish = vi.fn(commentService.publish!);
    const opened = await openLoadedPost({ service: { publish } });
    const { comments, list, commentCount, repliesToFirst, sendComment } = opened;
    await sendComment('是的', repliesToFirst()[1]);
    expect(publish.mock.calls[0]![0]).toMatchObject({ replyId: 212 });
    expect(repliesToFirst()[0]).toMatchObject({ id: 300, content: '是的', replyTo: author });
    expect([comments.replyCountOf(list.items[0]!), commentCount()]).toEqual([14, 59]);
  });

  it('accepts a blocked word that is part of a mentioned nickname', async () => {
    const publish = vi.fn(commentService.publish!);
    const { panel } = await openLoadedPost({ service: { publish } });
    await panel.open();
    panel.draft.input.addMention({ nickname: 'Subway12', userId: 8 });
    panel.draft.input.append('早');
    await panel.send();
    expect(publish.mock.calls[0]![0]).toMatchObject({ content: '@Subway12 早', mentions: { Subway12: 8 } });
  });

  it.each([
    ['the server refuses it', '早上好', () => overlay.toast?.text === '现在不行'],
    ['it contains a blocked word', '加我 QQ', () => navigator.top?.kind === 'dialog'],
    ['the user has been banned meanwhile', '早上好', () => navigator.top?.kind === 'dialog'],
  ])('keeps the text in the panel and shows the reason if %s', async (reason, text, isReasonShown) => {
    const bans: object[] = [];
    const opened = await openLoadedPost({ bans, service: { publish: failRequest } });
    const { panel, services, commentCount } = opened;
    await panel.open();
    panel.draft.input.append(text);
    if (reason.includes('banned')) bans.push({ banType: UserBanType.BAN_COMMENT, isBan: true });
    // The app requests the bans at most once in 3 seconds.
    await vi.advanceTimersByTimeAsync(3000);
    await services.bans.refresh();
    await vi.advanceTimersByTimeAsync(3000);
    void panel.send();
    await vi.waitFor(() => expect(isReasonShown()).toBe(true));
    expect([panel.isOpen, panel.draft.input.text, commentCount()]).toEqual([true, text, 58]);
  });

  it('shows the comment once if the response gets lost, and keeps the text that the user typed meanwhile', async () => {
    const infos = [{ commentId: 145, author: guest, content: '早' }];
    const publish = () => {
      infos.unshift({ commentId: 300, author: { userId: 7, nickname: '小满' }, content: '早' });
      return new Promise<object>(() => {});
    };
    const { panel, commentIds, commentCount } = await openLoadedPost({
      service: { publish, getCommentList: () => ({ list: infos }) },
    });
    await panel.open();
    panel.draft.input.append('早');
    const sent = panel.send();
    await vi.waitFor(() => expect(infos).toHaveLength(2));
    panel.draft.input.append('还有');
    await vi.advanceTimersByTimeAsync(10_000);
    await sent;
    expect([commentIds(), commentCount()]).toEqual([[300, 145], 59]);
    expect([panel.draft.input.text, panel.isOpen]).toEqual(['还有', true]);
  });

  it('shows both comments if the user corrects a comment that had arrived without a response', async () => {
    const infos = [{ commentId: 145, author: guest, content: '早' }];
    let isConnectionLost = false;
    const throwUnavailable = () => {
      throw new ConnectError('', Code.Unavailable);
    };
    const publish = ({ content }: { content: string }) => {
      infos.unshift({ commentId: 300 + infos.length, author: { userId: 7, nickname: '小满' }, content });
      return isConnectionLost ? throwUnavailable() : { commentId: infos[0]!.commentId };
    };
    const getCommentList = () => (isConnectionLost ? throwUnavailable() : { list: infos });
    const { panel, list, comments } = await openLoadedPost({ service: { publish, getCommentList } });
    await panel.open();
    panel.draft.input.append('早按');
    isConnectionLost = true;
    const sent = panel.send();
    await vi.advanceTimersByTimeAsync(10_000);
    await sent;
    isConnectionLost = false;
    panel.draft.input.reset('早安');
    await panel.send();
    const contents = () => list.items.map((thread) => comments.comment(thread).content);
    await vi.waitFor(() => expect(contents()).toEqual(['早安', '早按', '早']));
  });

  it('updates the cached list, so that the comment is visible at once when the page opens again', async () => {
    const infos = [{ commentId: 145, author: guest, content: '早' }];
    const publish = () => {
      infos.unshift({ commentId: 300, author: { userId: 7, nickname: '小满' }, content: '早' });
      return { commentId: 300 };
    };
    const getCommentList = vi.fn(async (): Promise<object> => ({ list: infos }));
    const { page, services, sendComment } = await openLoadedPost({ service: { publish, getCommentList } });
    await sendComment('早');
    await vi.waitFor(() => expect(getCommentList).toHaveBeenCalledTimes(2));
    // Let the response reach the cache.
    await vi.advanceTimersByTimeAsync(100);
    page.close();
    getCommentList.mockImplementation(() => new Promise(() => {}));
    const { list } = new PostDetailController(services, { postId: 10 }).comments;
    void list.start();
    await vi.waitFor(() => expect(list.items.map(({ id }) => id)).toEqual([300, 145]));
  });

  it('does not send a comment without its image if the image can’t be uploaded', async () => {
    const { panel, services, calls } = await openLoadedPost();
    await panel.open();
    panel.draft.input.append('看');
    panel.draft.attachImage(await services.device.files.add(new Blob(['no picture'])));
    await panel.send();
    expect(calls).not.toContain('Publish');
    expect(panel.draft.input.text).toBe('看');
    expect(panel.draft.image).toBeDefined();
    expect(overlay.toast).toBeDefined();
  });
});

describe('a comment draft', () => {
  it('still replies to the same comment when the user continues it later', async () => {
    const publish = vi.fn(commentService.publish!);
    const startReply = async (text: string) => {
      const { panel, commentAt, services } = await openLoadedPost({ service: { publish } });
      await panel.open(commentAt(1));
      panel.draft.input.append(text);
      panel.hide();
      return { panel, stored: services.store.getString(DRAFT_KEY) };
    };
    const continueDraft = async (panel: Awaited<ReturnType<typeof startReply>>['panel']) => {
      await panel.open();
      panel.draft.input.append('的');
      await panel.send();
      return publish.mock.lastCall![0];
    };
    const { panel, stored } = await startReply('是');
    expect(await continueDraft(panel)).toMatchObject({ content: '是的', replyId: 144 });
    const afterRestart = await openLoadedPost({ service: { publish }, preferences: { [DRAFT_KEY]: stored } });
    expect(await continueDraft(afterRestart.panel)).toMatchObject({ content: '是的', replyId: 144 });

    // After the user has deleted the whole text, the next one is a comment on the post.
    const { panel: clearedPanel } = await startReply('不');
    await clearedPanel.open();
    clearedPanel.draft.input.deleteBackward();
    expect(await continueDraft(clearedPanel)).toMatchObject({ content: '的', replyId: 0 });
  });

  it('does not become a reply when the user taps a comment by mistake', async () => {
    const publish = vi.fn((_: { content: string }) => failRequest());
    const { panel, commentAt } = await openLoadedPost({ service: { publish } });
    const send = async () => {
      await panel.send();
      return publish.mock.lastCall![0];
    };
    await panel.open();
    panel.draft.input.append('好看');
    panel.hide();
    await panel.open(commentAt(1));
    panel.hide();
    await panel.open();
    expect(await send()).toMatchObject({ content: '好看', replyId: 0 });
    panel.hide();

    // If the user sends the draft as a reply, the tap was no mistake, even if sending fails.
    await panel.open(commentAt(1));
    await send();
    panel.hide();
    await panel.open();
    expect(await send()).toMatchObject({ content: '好看', replyId: 144 });
  });

  it('does not become a reply when the page closes right after the user has tapped a comment by mistake', async () => {
    const { panel, commentAt, services, lifecycle } = await openLoadedPost();
    await panel.open();
    panel.draft.input.append('好看');
    panel.hide();
    await panel.open(commentAt(1));
    lifecycle.end();
    const stored = services.store.readJson(DRAFT_KEY, {});
    expect(stored).toMatchObject({ text: '好看' });
    expect(stored).not.toHaveProperty('answered');
  });

  it('becomes a comment on the post if the comment that it replies to was deleted', async () => {
    const publish = vi.fn(({ replyId }: { replyId: number }) => {
      if (replyId) throw new ConnectError('该评论已删除', Code.NotFound);
      return { commentId: 300 };
    });
    const opened = await openLoadedPost({ service: { publish } });
    const { panel, commentIds, commentAt, services, sendComment } = opened;
    await sendComment('是的', commentAt(1));
    expect([overlay.toast?.text, commentIds().includes(144)]).toEqual(['该评论已删除', false]);
    expect([panel.draft.input.text, panel.recipientName]).toEqual(['是的', author.nickname]);

    const stored = services.store.getString(DRAFT_KEY);
    const afterRestart = await openLoadedPost({ service: { publish }, preferences: { [DRAFT_KEY]: stored } });
    await afterRestart.panel.open();
    await afterRestart.panel.send();
    expect([afterRestart.commentIds()[0], afterRestart.panel.draft.isEmpty]).toEqual([300, true]);

    const onSent = vi.fn();
    const quickReply = new FastReply(services, 10, 143, onSent);
    quickReply.ready();
    quickReply.write('是的');
    await quickReply.send();
    expect([quickReply.text, onSent.mock.calls.length]).toEqual(['是的', 0]);
    await quickReply.send();
    expect(onSent).toHaveBeenCalledOnce();
  });

  it('is restored only for the same post and the same user', async () => {
    const { panel, page, services } = await openLoadedPost();
    await panel.open();
    panel.draft.input.addMention(guest);
    panel.draft.attachImage(await services.device.files.add(new Blob(['a picture'])));
    page.close();
    const stored = services.store.getString(DRAFT_KEY);
    const draftOf = async (options: TestPostOptions) => {
      const opened = await openLoadedPost({ ...options, preferences: { [DRAFT_KEY]: stored } });
      const { input, image } = opened.panel.draft;
      return [input.text, input.mentions, image];
    };
    // The new app doesn't have the image file any more.
    expect(await draftOf({})).toEqual(['@林屿 ', { 林屿: 5 }, undefined]);
    expect(await draftOf({ postId: 11 })).toEqual(['', {}, undefined]);
    expect(await draftOf({ userId: 8 })).toEqual(['', {}, undefined]);
  });
});

it('typing an at sign in a comment opens the picker for mentions', async () => {
  const { panel } = await openLoadedPost();
  await panel.open();
  panel.draft.input.append('早 ');
  panel.draft.input.append('@');
  expect(panel.draft.input.text).toBe('早 ');
  navigator.close(undefined, guest);
  await vi.waitFor(() => expect(panel.draft.input.text).toBe('早 @林屿 '));
});
