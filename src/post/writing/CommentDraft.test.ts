/*
 * Follows unsent text from the text field through the phone's store and back, and checks which
 * comment it answers at each stage. Many tests drive the panel of a loaded post against a fake
 * server, while others call `CommentDraft` or `restoreSentDraft` directly. The JSON stored under
 * `DRAFT_KEY` links the stages: a restart is played by reading that string from one app and
 * passing it to the next as a preference, with the same server object.
 */
import { describe, expect, it, vi } from 'vitest';
import { overlay } from '@/ui_kit/feedback/overlay';
import { author, delayResponse, FakeCommentServer, guest } from '../FakeCommentServer';
import { failRequest, openLoadedPost, POST_ID, setUpPostTests } from '../openTestPost';
import { FastReply } from '../reply/FastReply';
import { CommentDraft } from './CommentDraft';
import { restoreSentDraft } from './CommentDraftStorage';

setUpPostTests();

/** The key under which the app stores the draft of the signed-in user. */
const DRAFT_KEY = `7_comment_draft_${POST_ID}`;

/** Creates a server with a comment to which the user can reply. */
function createServerWithQuestion() {
  const server = new FakeCommentServer();
  return { server, question: server.addComment('去哪儿？') };
}

describe('the draft of a reply', () => {
  /** Opens a post, starts a reply to a question, and hides the panel. */
  async function startReply(text: string) {
    const { server, question } = createServerWithQuestion();
    const { panel, appCopyOf, services } = await openLoadedPost({ server });
    await panel.open(appCopyOf(question));
    panel.draft.input.append(text);
    panel.hide();
    return { server, question, panel, storedDraft: services.store.getString(DRAFT_KEY) };
  }

  it('stays a reply to the same comment when the text field is closed and reopened', async () => {
    const { question, panel } = await startReply('海');
    // This call names no comment, so the target has to come from the draft. If `replyTo` were
    // lost, '海边' would be published as a comment on the post and `replies` would stay empty.
    await panel.open();
    panel.draft.input.append('边');
    await panel.send();
    expect(question.replies).toMatchObject([{ content: '海边' }]);
  });

  it('stays a reply to the same comment after a restart of the app', async () => {
    const { server, question, storedDraft } = await startReply('海边');
    // The new page knows the draft only from this JSON. `restore` copies `answered` from it into
    // `replyTo`.
    const { panel } = await openLoadedPost({ server, preferences: { [DRAFT_KEY]: storedDraft } });
    await panel.open();
    await panel.send();
    expect(question.replies).toMatchObject([{ content: '海边' }]);
  });

  it('is followed by another reply to the same comment if the user types while the reply is sent', async () => {
    const { server, question, storedDraft } = await startReply('海边');
    const { panel } = await openLoadedPost({ server, preferences: { [DRAFT_KEY]: storedDraft } });
    await panel.open();
    const sendResponse = delayResponse(server.publish);
    const sending = panel.send();
    // `send` empties the input only after `uploadImageOnce` has resolved, even if there is no
    // image. Text typed before that would join the first reply and give '海边或者湖边'.
    await vi.waitFor(() => expect(panel.draft.isEmpty).toBe(true));
    panel.draft.input.append('或者湖边');
    await vi.waitFor(() => expect(server.publish).toHaveBeenCalled());
    sendResponse();
    await sending;
    // `clear` left `replyTo` as it was, so this send has the same target although no comment was
    // chosen again.
    await panel.send();
    expect(question.replies).toMatchObject([{ content: '海边' }, { content: '或者湖边' }]);
  });

  it('is discarded when its text is deleted, so that new text becomes a comment on the post', async () => {
    const { server, panel } = await startReply('不');
    await panel.open();
    // Removing the only character makes the draft empty, and an empty draft is stored as nothing,
    // so `answered` goes with the text.
    panel.draft.input.deleteBackward();
    panel.draft.input.append('好看');
    await panel.send();
    expect(server.comments).toMatchObject([{ content: '好看' }, { content: '去哪儿？', replies: [] }]);
  });
});

describe('the draft of a comment on the post', () => {
  // Without `answered` in the JSON, this draft stands for a comment on the post. It has no image
  // either, so a merge would take `image` and `uploaded` from the other draft.
  const unsentComment = { key: DRAFT_KEY, text: JSON.stringify({ text: '好看', mentions: {} }) } as const;

  /** Writes a comment, then opens the panel for a reply without typing anything. */
  async function tapQuestionByMistake() {
    const { server, question } = createServerWithQuestion();
    const opened = await openLoadedPost({ server });
    const { panel, appCopyOf } = opened;
    await panel.open();
    panel.draft.input.append('好看');
    panel.hide();
    await panel.open(appCopyOf(question));
    return { ...opened, question };
  }

  it('stays a comment on the post if the user starts a reply but closes it without typing', async () => {
    const { server, panel } = await tapQuestionByMistake();
    panel.hide();
    await panel.open();
    await panel.send();
    expect(server.comments).toMatchObject([{ content: '好看' }, { content: '去哪儿？', replies: [] }]);
  });

  it('stays a comment on the post if the user starts a reply but then leaves the page', async () => {
    const { services, lifecycle } = await tapQuestionByMistake();
    lifecycle.end();
    const stored = services.store.readJson(DRAFT_KEY, {});
    expect(stored).toMatchObject({ text: '好看' });
    // `JSON.stringify` omits properties that are undefined, so the stored draft of a comment on
    // the post lacks this key altogether.
    expect(stored).not.toHaveProperty('answered');
  });

  it('stays a comment on the post if it is restored while the user is opening a reply', async () => {
    const { server, question } = createServerWithQuestion();
    const { panel, appCopyOf, services } = await openLoadedPost({ server });
    await panel.open(appCopyOf(question));
    // After a restart, the app sends unsent comments in the background, and restores them if that fails.
    await restoreSentDraft(services, unsentComment);
    // The open reply has no text, so nothing is stored for it and `readNextDraft` finds no
    // `answered` to merge. The restored JSON has a text but no target, so `restore` sets `replyTo`
    // to undefined and the recipient changes back from the question's author.
    expect(panel.draft.input.text).toBe('好看');
    expect(panel.recipientName).toBe(author.nickname);
  });

  it('is merged into a reply if it is restored after the user has begun to write the reply', async () => {
    const { server, question } = createServerWithQuestion();
    const { panel, appCopyOf, services } = await openLoadedPost({ server });
    await panel.open(appCopyOf(question));
    panel.draft.input.append('海边');
    // Both drafts have text now. The unsent one goes first, so '好看' + '海边' gives '好看海边'. The
    // target is the first existing one of [undefined, question], which is the question.
    await restoreSentDraft(services, unsentComment);
    await panel.send();
    expect(question.replies).toMatchObject([{ content: '好看海边' }]);
  });

  it('becomes the draft of a reply after a failed attempt to send the text as a reply', async () => {
    const { server, question, panel } = await tapQuestionByMistake();
    // Fails a single request, so the second `send` gets through. The JSON that the failed `send`
    // handed over contains `answered`, so the restored draft remains a reply, unlike a draft whose
    // panel was merely closed.
    server.publish.mockImplementationOnce(failRequest);
    await panel.send();
    panel.hide();
    await panel.open();
    await panel.send();
    expect(question.replies).toMatchObject([{ content: '好看' }]);
  });
});

describe('a reply to a deleted comment', () => {
  /** Opens a post with a question that is then deleted by its author. The app doesn't know this yet. */
  async function openPostWithDeletedQuestion() {
    const { server, question } = createServerWithQuestion();
    const opened = await openLoadedPost({ server });
    // The deletion must come after loading, so that the app still takes the question for an
    // existing comment and sends the reply.
    server.delete(question);
    return { ...opened, question };
  }

  it('returns to the text field as a comment on the post when the server rejects the reply', async () => {
    const { question, panel, visibleTexts, sendComment } = await openPostWithDeletedQuestion();
    await sendComment('海边', question);
    expect(overlay.toast?.text).toBe('该评论已删除');
    expect(visibleTexts()).toEqual([]);
    expect(panel.draft.input.text).toBe('海边');
    expect(panel.recipientName).toBe(author.nickname);
  });

  it('can still be sent as a comment on the post after a restart of the app', async () => {
    const { server, question, services, sendComment } = await openPostWithDeletedQuestion();
    await sendComment('海边', question);
    const storedDraft = services.store.getString(DRAFT_KEY);
    const { panel, visibleTexts } = await openLoadedPost({
      server,
      preferences: { [DRAFT_KEY]: storedDraft },
    });
    await panel.open();
    await panel.send();
    expect(visibleTexts()).toEqual([['海边']]);
    expect(panel.draft.isEmpty).toBe(true);
  });

  it('is sent as a comment on the post when the user taps Send a second time', async () => {
    const { question, services } = await openPostWithDeletedQuestion();
    const onSent = vi.fn();
    const quickReply = new FastReply(services, POST_ID, question.id, onSent);
    quickReply.ready();
    quickReply.write('海边');
    await quickReply.send();
    expect(quickReply.text).toBe('海边');
    expect(onSent).not.toHaveBeenCalled();
    await quickReply.send();
    expect(onSent).toHaveBeenCalledOnce();
  });

  it('becomes a comment on the post if the comment is deleted while the user is writing', async () => {
    const { server, question } = createServerWithQuestion();
    const { comments, panel, appCopyOf } = await openLoadedPost({ server });
    await panel.open(appCopyOf(question));
    panel.draft.input.append('海边');
    // Here the app deletes the comment itself and nothing is sent. The reaction to
    // `isReplyToDeleted`, set up in `ready`, resets `replyTo` while the draft is open.
    await comments.remove(appCopyOf(question));
    expect(panel.recipientName).toBe(author.nickname);
  });

  it('is saved as an unsent comment on the post, even if the user has closed the page', async () => {
    const { question, services, lifecycle } = await openPostWithDeletedQuestion();
    // Close the page. Otherwise, it would correct the restored draft itself.
    lifecycle.end();
    // `ready` isn't called, so this draft neither saves its text during typing nor listens to the
    // store. What is stored in the end comes from the copy that `send` passes to the submission,
    // with `answered` dropped because the question is deleted.
    const draft = new CommentDraft(services, DRAFT_KEY);
    draft.input.append('海边');
    draft.setReplyTo({ id: question.id });
    expect(await draft.send(POST_ID)).toBeUndefined();
    expect(services.store.readJson(DRAFT_KEY, {})).toEqual({ text: '海边', mentions: {} });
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
    // Only the JSON goes to the second app, not the picture's file. `restore` first sets `image`
    // to the stored path, then removes it when `find` returns nothing.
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
    // `ready` has already run `restore` up to its wait for `find`, with `image` set to the old
    // path. When the old file turns out to be missing, `image` no longer equals that path, so the
    // new image stays.
    draft.attachImage(newImage);
    await vi.advanceTimersByTimeAsync(0);
    expect(draft.image).toBe(newImage.path);
    for (const dispose of disposers) dispose();
  });

  // The key contains both the user id and the post id. Changing either one makes the lookup miss
  // the stored draft.
  it.each([
    ['under another post', { postId: POST_ID + 1 }],
    ['for another user', { userId: 8 }],
  ])('isn’t restored %s', async (_, options) => {
    const preferences = { [DRAFT_KEY]: await storeDraft() };
    const { draft } = (await openLoadedPost({ ...options, preferences })).panel;
    expect(draft.isEmpty).toBe(true);
    // `isEmpty` looks only at the text and the image, so leftover mentions need their own check.
    expect(draft.input.mentions).toEqual({});
  });
});
