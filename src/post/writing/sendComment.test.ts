import { describe, expect, it, vi } from 'vitest';
import { makeCommentSubInfo } from '@/api/client/feedRecords';
import { UserBanType } from '@/api/schema/gen/user/v1/user_pb';
import { createDeferred } from '@/app/createDeferred';
import { navigator } from '@/app/navigation/Navigator';
import { overlay } from '@/ui_kit/feedback/overlay';
import {
  author,
  COMMENT_COUNT,
  commentInfos,
  commentService,
  failRequest,
  guest,
  NEW_COMMENT_ID,
  openLoadedPost,
  POST_ID,
  replyInfos,
  self,
  setUpPostTests,
} from '../openTestPost';
import { PostDetailController } from '../page/PostDetailController';

setUpPostTests();

describe('sending a comment', () => {
  it('adds the comment at the top of the list and deletes the draft', async () => {
    const { panel, commentCount, commentIds, tables, sendComment } = await openLoadedPost();
    await sendComment('早');
    expect(commentIds()[0]).toBe(NEW_COMMENT_ID);
    expect(commentCount()).toBe(COMMENT_COUNT + 1);
    expect(panel.isOpen).toBe(false);
    expect(panel.draft.input.text).toBe('');
    expect(await tables.preferences.keys()).not.toContain(`7_comment_draft_${POST_ID}`);
  });

  it('leaves out mentions that the user has deleted from the text', async () => {
    const publish = vi.fn(commentService.publish!);
    const { panel } = await openLoadedPost({ service: { publish } });
    const { input } = panel.draft;
    await panel.open();
    input.addMention({ nickname: '阿 澈', userId: 8 });
    input.addMention(guest);
    input.deleteBackward();
    input.append('早');
    await panel.send();
    expect(publish.mock.calls[0]![0]).toMatchObject({ content: '@阿 澈 早', mentions: { '阿 澈': 8 } });
  });

  it('adds a new reply above the earlier replies to the same comment', async () => {
    const publish = vi.fn(commentService.publish!);
    const opened = await openLoadedPost({ service: { publish } });
    const { list, commentCount, repliesToFirst, sendComment } = opened;
    const secondReply = repliesToFirst()[1]!;
    await sendComment('是的', secondReply);
    expect(publish.mock.calls[0]![0]).toMatchObject({ replyId: secondReply.id });
    expect(repliesToFirst()[0]).toMatchObject({ id: NEW_COMMENT_ID, content: '是的', replyTo: author });
    expect(list.items[0]!.replyCount).toBe(replyInfos.length + 1);
    expect(commentCount()).toBe(COMMENT_COUNT + 1);
  });

  it('doesn’t make the list jump to a reply whose thread the user loads later', async () => {
    const { comments, list, commentIds } = await openLoadedPost();
    // The user has restored the draft of a reply to a comment that isn't on the first page.
    const answeredId = commentInfos.at(-1)!.commentId;
    comments.addReply({ id: answeredId }, makeCommentSubInfo({ subCommentId: replyInfos[5]!.subCommentId }));
    await list.items[0]!.loadMore();
    expect(commentIds()).not.toContain(answeredId);
    expect(comments.scrollTargetThread).toBeUndefined();
  });

  it('doesn’t list the comment twice if the server recognizes a duplicate', async () => {
    const { commentIds, commentCount, sendComment } = await openLoadedPost();
    await sendComment('哈哈');
    await sendComment('哈哈');
    expect(commentIds().filter((id) => id === NEW_COMMENT_ID)).toHaveLength(1);
    expect(commentCount()).toBe(COMMENT_COUNT + 1);
  });

  it('doesn’t count a reply twice if the server recognizes a duplicate', async () => {
    const { list, commentAt, commentCount, sendComment } = await openLoadedPost();
    await sendComment('哈哈', commentAt(0));
    await sendComment('哈哈', commentAt(0));
    expect(list.items[0]!.replyCount).toBe(replyInfos.length + 1);
    expect(commentCount()).toBe(COMMENT_COUNT + 1);
  });

  it('is allowed even if a mentioned nickname contains a blocked word', async () => {
    const publish = vi.fn(commentService.publish!);
    const { panel } = await openLoadedPost({ service: { publish } });
    await panel.open();
    panel.draft.input.addMention({ nickname: 'Subway12', userId: 8 });
    panel.draft.input.append('早');
    await panel.send();
    expect(publish.mock.calls[0]![0]).toMatchObject({ content: '@Subway12 早', mentions: { Subway12: 8 } });
  });

  it('adds the comment to the cached list, which is shown when the post is opened again', async () => {
    const infos = [{ commentId: 145, author: guest, content: '早' }];
    const publish = () => {
      infos.unshift({ commentId: NEW_COMMENT_ID, author: self, content: '早' });
      return { commentId: NEW_COMMENT_ID };
    };
    const getCommentList = vi.fn(async (): Promise<object> => ({ list: infos }));
    const { page, services, sendComment } = await openLoadedPost({ service: { publish, getCommentList } });
    await sendComment('早');
    await vi.waitFor(() => expect(getCommentList).toHaveBeenCalledTimes(2));
    // Let the response reach the cache.
    await vi.advanceTimersByTimeAsync(100);
    page.close();

    getCommentList.mockImplementation(() => new Promise(() => {}));
    const { list } = new PostDetailController(services, { postId: POST_ID }).comments;
    void list.start();
    await vi.waitFor(() => expect(list.items.map(({ id }) => id)).toEqual([NEW_COMMENT_ID, 145]));
  });
});

describe('a comment that can’t be sent stays in its text field, and the app shows', () => {
  const expectUnsent = (
    { panel, commentCount }: Awaited<ReturnType<typeof openLoadedPost>>,
    text: string,
  ) => {
    expect(panel.isOpen).toBe(true);
    expect(panel.draft.input.text).toBe(text);
    expect(commentCount()).toBe(COMMENT_COUNT);
  };

  it('the server’s error message if the server refuses the comment', async () => {
    const opened = await openLoadedPost({ service: { publish: failRequest } });
    await opened.sendComment('早上好');
    expect(overlay.toast?.text).toBe('现在不行');
    expectUnsent(opened, '早上好');
  });

  it('an explanation if the comment contains a blocked word', async () => {
    const opened = await openLoadedPost();
    void opened.sendComment('加我 QQ');
    await vi.waitFor(() => expect(navigator.top?.kind).toBe('dialog'));
    expectUnsent(opened, '加我 QQ');
    expect(opened.calls).not.toContain('Publish');
  });

  it('the maximum length if a restored draft and the text typed since are too long together', async () => {
    const response = createDeferred();
    const publish = vi.fn(() => response.promise.then(failRequest));
    const opened = await openLoadedPost({ service: { publish } });
    const { panel, sendComment } = opened;
    const sending = sendComment('早'.repeat(200));
    await vi.waitFor(() => expect(publish).toHaveBeenCalled());
    panel.draft.input.append('好'.repeat(200));
    response.resolve();
    await sending;
    publish.mockClear();
    await panel.send();
    expect(overlay.toast?.text).toContain('256');
    expectUnsent(opened, '早'.repeat(200) + '好'.repeat(200));
    expect(publish).not.toHaveBeenCalled();
  });

  it('an explanation if the user was banned while writing', async () => {
    const bans: object[] = [];
    const opened = await openLoadedPost({ bans });
    const { panel, services } = opened;
    await panel.open();
    panel.draft.input.append('早上好');
    bans.push({ banType: UserBanType.BAN_COMMENT, isBan: true });
    // Wait before and after this call, because the app requests the bans at most once in 3 seconds.
    await vi.advanceTimersByTimeAsync(3000);
    await services.bans.refresh();
    await vi.advanceTimersByTimeAsync(3000);
    void panel.send();
    await vi.waitFor(() => expect(navigator.top?.kind).toBe('dialog'));
    expectUnsent(opened, '早上好');
    expect(opened.calls).not.toContain('Publish');
  });

  it('an error message if the comment’s image can’t be uploaded', async () => {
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

it('a user who is banned from commenting sees a ban notice instead of the text field', async () => {
  const bans = [{ banType: UserBanType.BAN_COMMENT, isBan: true }];
  const { panel } = await openLoadedPost({ bans });
  await panel.open();
  expect(navigator.top?.kind).toBe('dialog');
  expect(panel).toMatchObject({ isOpen: false, permission: 'commentsBanned' });
});

it('typing @ in a comment opens the list of users to mention', async () => {
  const { panel } = await openLoadedPost();
  await panel.open();
  panel.draft.input.append('早 ');
  panel.draft.input.append('@');
  expect(panel.draft.input.text).toBe('早 ');
  const picker = navigator.top;
  navigator.close(picker, guest);
  await vi.waitFor(() => expect(panel.draft.input.text).toBe('早 @林屿 '));
});
