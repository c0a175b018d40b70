/*
 * Follows a comment from the panel to the fake server and back into the list, the count and the
 * cache. The first group covers comments that are published, including duplicates that the server
 * recognizes. The second covers those that aren't, where the text must stay in the field and the
 * reason must be shown. The last two tests concern the panel before sending. `openLoadedPost`
 * gives each test its own page, and the server is passed in where comments must exist beforehand.
 */
import { describe, expect, it, vi } from 'vitest';
import { UserBanType } from '@/api/schema/gen/user/v1/user_pb';
import { createDeferred } from '@/app/createDeferred';
import { navigator } from '@/app/navigation/Navigator';
import { overlay } from '@/ui_kit/feedback/overlay';
import { FakeCommentServer, guest } from '../FakeCommentServer';
import { failRequest, openLoadedPost, POST_ID, setUpPostTests } from '../openTestPost';
import { PostDetailController } from '../page/PostDetailController';

setUpPostTests();

describe('sending a comment', () => {
  it('adds the comment at the top of the list and deletes the draft', async () => {
    const server = new FakeCommentServer();
    server.addComment('去哪儿？');
    const { panel, tables, visibleTexts, commentCount, sendComment } = await openLoadedPost({ server });
    await sendComment('早');
    // Each inner array is a thread, with the newest thread first.
    expect(visibleTexts()).toEqual([['早'], ['去哪儿？']]);
    expect(commentCount()).toBe(2);
    expect(panel.isOpen).toBe(false);
    expect(panel.draft.input.text).toBe('');
    // An empty field alone wouldn't prove this: a draft left in storage would return on the next
    // visit.
    expect(await tables.preferences.keys()).not.toContain(`7_comment_draft_${POST_ID}`);
  });

  it('leaves out mentions that the user has deleted from the text', async () => {
    const { server, panel } = await openLoadedPost();
    const { input } = panel.draft;
    await panel.open();
    // The space in this nickname shows that a mention isn't cut off at the first space.
    input.addMention({ nickname: '阿 澈', userId: 8 });
    input.addMention(guest);
    // One step deletes the whole mention of `guest`, not just its last character. Its entry must
    // then be missing from `mentions` too.
    input.deleteBackward();
    input.append('早');
    await panel.send();
    expect(server.comments).toMatchObject([{ content: '@阿 澈 早', mentions: { '阿 澈': 8 } }]);
  });

  it('adds a new reply above the earlier replies to the same comment', async () => {
    const server = new FakeCommentServer();
    const question = server.addComment('去哪儿？');
    const suggestion = server.addReply(question, '海边');
    const { visibleTexts, commentCount, appCopyOf, sendComment } = await openLoadedPost({ server });
    await sendComment('好', suggestion);
    // The fake server appends replies, so the newest is last there, while the app shows it first.
    const newReply = question.replies.at(-1)!;
    // The reply names the suggestion as its target, although it is shown in the thread of the
    // question.
    expect(newReply).toMatchObject({ content: '好', replyId: suggestion.id });
    expect(visibleTexts()).toEqual([['去哪儿？', '好', '海边']]);
    expect(appCopyOf(newReply).recipient).toMatchObject(suggestion.author);
    // Replies count as well: the question, the suggestion and the new reply make 3.
    expect(commentCount()).toBe(3);
  });

  it('doesn’t make the list jump to a reply whose thread the user loads later', async () => {
    const server = new FakeCommentServer();
    const question = server.addComment('去哪儿？');
    // Newer comments fill the first page, so the question isn’t loaded yet.
    server.addComments(20);
    const { comments, list, panel } = await openLoadedPost({ server });
    // The user sends the reply from a restored draft.
    panel.draft.setReplyTo({ id: question.id });
    panel.draft.input.append('海边');
    await panel.send();
    expect(question.replies).toMatchObject([{ content: '海边' }]);
    // Loads the page with the question. Its thread now contains the user's own reply, which must
    // not become a scroll target this late.
    await list.loadMore();
    expect(comments.findThread(question.id)).toBeDefined();
    expect(comments.scrollTargetThread).toBeUndefined();
  });

  it('doesn’t list the comment twice if the server recognizes a duplicate', async () => {
    const { server, visibleTexts, commentCount, sendComment } = await openLoadedPost();
    await sendComment('哈哈');
    const commentId = server.comments[0]!.id;
    // Answers with the id of the first comment, as a server does that takes the second for a
    // repetition. The app then adds the same id twice and must keep one entry.
    server.publish.mockReturnValueOnce({ commentId });
    await sendComment('哈哈');
    expect(visibleTexts()).toEqual([['哈哈']]);
    expect(commentCount()).toBe(1);
  });

  it('doesn’t count a reply twice if the server recognizes a duplicate', async () => {
    const server = new FakeCommentServer();
    const question = server.addComment('去哪儿？');
    const { list, visibleTexts, commentCount, sendComment } = await openLoadedPost({ server });
    await sendComment('哈哈', question);
    const commentId = question.replies[0]!.id;
    server.publish.mockReturnValueOnce({ commentId });
    await sendComment('哈哈', question);
    expect(visibleTexts()).toEqual([['去哪儿？', '哈哈']]);
    // The thread's own count and the total are kept separately, so both are checked. The total of
    // 2 is the question and one reply.
    expect(list.items[0]!.replyCount).toBe(1);
    expect(commentCount()).toBe(2);
  });

  it('is allowed even if a mentioned nickname contains a blocked word', async () => {
    const { server, panel } = await openLoadedPost();
    await panel.open();
    // "Subway12" contains the blocked word "sub", which would stop the comment if the mention were
    // part of the checked text.
    panel.draft.input.addMention({ nickname: 'Subway12', userId: 8 });
    panel.draft.input.append('早');
    await panel.send();
    expect(server.comments).toMatchObject([{ content: '@Subway12 早', mentions: { Subway12: 8 } }]);
  });

  it('adds the comment to the cached list, which is shown when the post is opened again', async () => {
    const server = new FakeCommentServer();
    server.addComment('去哪儿？');
    const { page, services, sendComment } = await openLoadedPost({ server });
    await sendComment('早');
    // The first request comes from opening the post, the second from `onSuccess`, which refreshes
    // the cached list after publishing.
    await vi.waitFor(() => expect(server.getCommentList).toHaveBeenCalledTimes(2));
    // Let the response reach the cache.
    await vi.advanceTimersByTimeAsync(100);
    page.close();

    // From now on the server never answers, so the texts below can come only from the cache.
    server.getCommentList.mockImplementation(() => new Promise(() => {}));
    const { list } = new PostDetailController(services, { postId: POST_ID }).comments;
    void list.start();
    const texts = () => list.items.map(({ comment }) => comment.content);
    await vi.waitFor(() => expect(texts()).toEqual(['早', '去哪儿？']));
  });
});

// The test names continue this sentence, each with what the app shows.
describe('a comment that can’t be sent stays in its text field, and the app shows', () => {
  // The count must stay at 0, because a comment belongs in the list only once it is published.
  const expectUnsent = (
    { panel, commentCount }: Awaited<ReturnType<typeof openLoadedPost>>,
    text: string,
  ) => {
    expect(panel.isOpen).toBe(true);
    expect(panel.draft.input.text).toBe(text);
    expect(commentCount()).toBe(0);
  };

  it('the server’s error message if the server refuses the comment', async () => {
    const opened = await openLoadedPost();
    // Refuses every attempt, not just the first, so a retry couldn't hide the error.
    opened.server.publish.mockImplementation(failRequest);
    await opened.sendComment('早上好');
    expect(overlay.toast?.text).toBe('现在不行');
    expectUnsent(opened, '早上好');
  });

  it('an explanation if the comment contains a blocked word', async () => {
    const opened = await openLoadedPost();
    // Not awaited, because `send` waits for the tip dialog, which nobody closes here.
    void opened.sendComment('加我 QQ');
    await vi.waitFor(() => expect(navigator.top?.kind).toBe('dialog'));
    expectUnsent(opened, '加我 QQ');
    expect(opened.server.publish).not.toHaveBeenCalled();
  });

  it('the maximum length if a restored draft and the text typed since are too long together', async () => {
    const opened = await openLoadedPost();
    const { server, panel, sendComment } = opened;
    // Holds back the refusal until the user has typed more, so that the restored text meets new
    // text in the field.
    const delay = createDeferred();
    server.publish.mockImplementationOnce(() => delay.promise.then(failRequest));
    const sending = sendComment('早'.repeat(200));
    await vi.waitFor(() => expect(server.publish).toHaveBeenCalled());
    panel.draft.input.append('好'.repeat(200));
    delay.resolve();
    await sending;
    // The field now holds 200 + 200 = 400 characters, more than the 256 allowed. The restored text
    // comes first, because it was written first.
    await panel.send();
    expect(overlay.toast?.text).toContain('256');
    expectUnsent(opened, '早'.repeat(200) + '好'.repeat(200));
    // The one call is the first attempt. The text that is too long is stopped before any request.
    expect(server.publish).toHaveBeenCalledOnce();
  });

  it('an explanation if the user was banned while writing', async () => {
    // The fake server reads this same array, so adding to it later changes the answer. It starts
    // empty, so that the panel can open.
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
    expect(opened.server.publish).not.toHaveBeenCalled();
  });

  it('an error message if the comment’s image can’t be uploaded', async () => {
    const { server, panel, services } = await openLoadedPost();
    await panel.open();
    panel.draft.input.append('看');
    // This blob isn't an image, and uploading isn't mocked in these tests, so the failure comes
    // from the app's own code.
    panel.draft.attachImage(await services.device.files.add(new Blob(['no picture'])));
    await panel.send();
    expect(server.publish).not.toHaveBeenCalled();
    expect(panel.draft.input.text).toBe('看');
    // The image must come back together with the text, or a second attempt would publish the text
    // alone.
    expect(panel.draft.image).toBeDefined();
    expect(overlay.toast).toBeDefined();
  });
});

it('a user who is banned from commenting sees a ban notice instead of the text field', async () => {
  const bans = [{ banType: UserBanType.BAN_COMMENT, isBan: true }];
  const { panel } = await openLoadedPost({ bans });
  await panel.open();
  expect(navigator.top?.kind).toBe('dialog');
  // `open` stores the ban it has just loaded, so `restriction` gives the reason as soon as the
  // call ends.
  expect(panel).toMatchObject({ isOpen: false, restriction: 'commentsBanned' });
});

it('typing @ in a comment opens the list of users to mention', async () => {
  const { panel } = await openLoadedPost();
  await panel.open();
  panel.draft.input.append('早 ');
  panel.draft.input.append('@');
  // The typed "@" is taken out again while the list is open, because the picked mention brings its
  // own.
  expect(panel.draft.input.text).toBe('早 ');
  const picker = navigator.top;
  // Closing the list with a user stands for tapping that user. The mention ends with a space, so
  // typing can go on directly.
  navigator.close(picker, guest);
  await vi.waitFor(() => expect(panel.draft.input.text).toBe('早 @林屿 '));
});
