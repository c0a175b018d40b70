import { Code, ConnectError } from '@connectrpc/connect';
import { describe, expect, it, vi } from 'vitest';
import { overlay } from '@/ui_kit/feedback/overlay';
import {
  author,
  commentService,
  failRequest,
  guest,
  NEW_COMMENT_ID,
  openLoadedPost,
  POST_ID,
  setUpPostTests,
  type TestPostOptions,
} from '../openTestPost';
import { FastReply } from '../reply/FastReply';
import { CommentDraft } from './CommentDraft';
import { restoreSentDraft } from './CommentDraftStorage';

setUpPostTests();

const DRAFT_KEY = `7_comment_draft_${POST_ID}`;

/** The second comment on the post. */
const COMMENT_ID = 144;

describe('the draft of a reply', () => {
  /** Opens a post, starts a reply to a comment, and hides the panel. */
  async function startReply(text: string) {
    const publish = vi.fn(commentService.publish!);
    const { panel, commentAt, services } = await openLoadedPost({ service: { publish } });
    await panel.open(commentAt(1));
    panel.draft.input.append(text);
    panel.hide();
    return { panel, publish, storedDraft: services.store.getString(DRAFT_KEY) };
  }

  it('stays a reply to the same comment when the text field is closed and reopened', async () => {
    const { panel, publish } = await startReply('是');
    await panel.open();
    panel.draft.input.append('的');
    await panel.send();
    expect(publish.mock.lastCall![0]).toMatchObject({ content: '是的', replyId: COMMENT_ID });
  });

  it('stays a reply to the same comment after a restart of the app', async () => {
    const { publish, storedDraft } = await startReply('是');
    const { panel } = await openLoadedPost({
      service: { publish },
      preferences: { [DRAFT_KEY]: storedDraft },
    });
    await panel.open();
    await panel.send();
    expect(publish.mock.lastCall![0]).toMatchObject({ content: '是', replyId: COMMENT_ID });
  });

  it('is discarded when its text is deleted, so that new text becomes a comment on the post', async () => {
    const { panel, publish } = await startReply('不');
    await panel.open();
    panel.draft.input.deleteBackward();
    panel.draft.input.append('好看');
    await panel.send();
    expect(publish.mock.lastCall![0]).toMatchObject({ content: '好看', replyId: 0 });
  });
});

describe('the draft of a comment on the post', () => {
  /** Writes a comment, then opens the panel for a reply without typing anything. */
  async function tapCommentByMistake(options: TestPostOptions = {}) {
    const opened = await openLoadedPost(options);
    const { panel, commentAt } = opened;
    await panel.open();
    panel.draft.input.append('好看');
    panel.hide();
    await panel.open(commentAt(1));
    return opened;
  }

  it('stays a comment on the post if the user starts a reply but closes it without typing', async () => {
    const publish = vi.fn(commentService.publish!);
    const { panel } = await tapCommentByMistake({ service: { publish } });
    panel.hide();
    await panel.open();
    await panel.send();
    expect(publish.mock.lastCall![0]).toMatchObject({ content: '好看', replyId: 0 });
  });

  it('stays a comment on the post if the user starts a reply but then leaves the page', async () => {
    const { services, lifecycle } = await tapCommentByMistake();
    lifecycle.end();
    const stored = services.store.readJson(DRAFT_KEY, {});
    expect(stored).toMatchObject({ text: '好看' });
    expect(stored).not.toHaveProperty('answered');
  });

  it('stays a comment on the post if it is restored while the user is opening a reply', async () => {
    const { panel, commentAt, services } = await openLoadedPost();
    await panel.open(commentAt(1));
    // After a restart, the app sends unsent comments in the background, and restores them if that fails.
    await restoreSentDraft(services, {
      key: DRAFT_KEY,
      text: JSON.stringify({ text: '好看', mentions: {} }),
    });
    expect(panel.draft.input.text).toBe('好看');
    expect(panel.recipientName).toBe(author.nickname);
  });

  it('becomes the draft of a reply after a failed attempt to send the text as a reply', async () => {
    const publish = vi.fn((_: { content: string }) => failRequest());
    const { panel } = await tapCommentByMistake({ service: { publish } });
    await panel.send();
    panel.hide();
    await panel.open();
    await panel.send();
    expect(publish.mock.lastCall![0]).toMatchObject({ content: '好看', replyId: COMMENT_ID });
  });
});

describe('a reply to a deleted comment', () => {
  const publish = ({ replyId }: { replyId: number }) => {
    if (replyId) throw new ConnectError('该评论已删除', Code.NotFound);
    return { commentId: NEW_COMMENT_ID };
  };

  it('returns to the text field as a comment on the post when the server rejects the reply', async () => {
    const { panel, commentIds, commentAt, sendComment } = await openLoadedPost({ service: { publish } });
    await sendComment('是的', commentAt(1));
    expect(overlay.toast?.text).toBe('该评论已删除');
    expect(commentIds()).not.toContain(COMMENT_ID);
    expect(panel.draft.input.text).toBe('是的');
    expect(panel.recipientName).toBe(author.nickname);
  });

  it('can still be sent as a comment on the post after a restart of the app', async () => {
    const { commentAt, services, sendComment } = await openLoadedPost({ service: { publish } });
    await sendComment('是的', commentAt(1));
    const storedDraft = services.store.getString(DRAFT_KEY);
    const { panel, commentIds } = await openLoadedPost({
      service: { publish },
      preferences: { [DRAFT_KEY]: storedDraft },
    });
    await panel.open();
    await panel.send();
    expect(commentIds()[0]).toBe(NEW_COMMENT_ID);
    expect(panel.draft.isEmpty).toBe(true);
  });

  it('is sent as a comment on the post when the user taps Send a second time', async () => {
    const { services } = await openLoadedPost({ service: { publish } });
    const onSent = vi.fn();
    const quickReply = new FastReply(services, POST_ID, 143, onSent);
    quickReply.ready();
    quickReply.write('是的');
    await quickReply.send();
    expect(quickReply.text).toBe('是的');
    expect(onSent).not.toHaveBeenCalled();
    await quickReply.send();
    expect(onSent).toHaveBeenCalledOnce();
  });

  it('becomes a comment on the post if the comment is deleted while the user is writing', async () => {
    const { comments, panel, commentAt } = await openLoadedPost();
    const comment = commentAt(1);
    await panel.open(comment);
    panel.draft.input.append('是的');
    await comments.remove(comment);
    expect(panel.recipientName).toBe(author.nickname);
  });

  it('is saved as an unsent comment on the post, even if the user has closed the page', async () => {
    const { services, lifecycle } = await openLoadedPost({ service: { publish } });
    // Close the page. Otherwise, it would correct the restored draft itself.
    lifecycle.end();
    const key = services.currentUser.unsentKey('comment_draft', POST_ID);
    const draft = new CommentDraft(services, key);
    draft.input.append('同意');
    draft.setReplyTo({ id: 999 });
    expect(await draft.send({ postId: POST_ID, replyId: 999, content: '同意' })).toBeUndefined();
    expect(services.store.readJson(key, {})).toEqual({ text: '同意', mentions: {} });
  });
});

describe('a stored comment draft', () => {
  async function storeDraft() {
    const { panel, page, services } = await openLoadedPost();
    await panel.open();
    panel.draft.input.addMention(guest);
    panel.draft.attachImage(await services.device.files.add(new Blob(['a picture'])));
    page.close();
    return services.store.getString(DRAFT_KEY);
  }

  it('is restored even if its image was deleted from the phone', async () => {
    const preferences = { [DRAFT_KEY]: await storeDraft() };
    const { draft } = (await openLoadedPost({ preferences })).panel;
    expect(draft.input.text).toBe('@林屿 ');
    expect(draft.input.mentions).toEqual({ 林屿: guest.userId });
    expect(draft.image).toBeUndefined();
  });

  it('doesn’t replace a new image that the user attaches while the draft is loading', async () => {
    const preferences = { [DRAFT_KEY]: await storeDraft() };
    const { services } = await openLoadedPost({ postId: POST_ID + 1, preferences });
    const newImage = await services.device.files.add(new Blob(['another picture']));
    const draft = new CommentDraft(services, DRAFT_KEY);
    const disposers = draft.ready();
    draft.attachImage(newImage);
    await vi.advanceTimersByTimeAsync(0);
    expect(draft.image).toBe(newImage.path);
    for (const dispose of disposers) dispose();
  });

  it.each([
    ['under another post', { postId: POST_ID + 1 }],
    ['for another user', { userId: 8 }],
  ])('isn’t restored %s', async (_, options) => {
    const preferences = { [DRAFT_KEY]: await storeDraft() };
    const { draft } = (await openLoadedPost({ ...options, preferences })).panel;
    expect(draft.isEmpty).toBe(true);
    expect(draft.input.mentions).toEqual({});
  });
});
