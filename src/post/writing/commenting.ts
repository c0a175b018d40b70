import { Code } from '@connectrpc/connect';
import { FeedComment } from '@/api/client/feed';
import { nameOfPhoto } from '@/app/choices/mutations';
import { answered, type SubmissionKind } from '@/app/choices/Submissions';
import type { KeyOf } from '@/app/stores/storedKeys';
import { t } from '@/app/texts/texts';
import { isSince } from '@/app/timeLabels';
import { showToast } from '@/ui_kit/feedback/overlay';
import { type Comment, commentRecordsOf } from '../comments/Comment';
import type { KeptDraft } from './CommentDraft';

/** A comment on a post, or an answer to what somebody wrote under it. */
export interface WrittenComment {
  postId: number;
  replyId?: number;
  content: string;
  image?: string;
  mentions?: Record<string, number>;
  /** As its field kept it, and under which key. */
  draft?: { key: KeyOf<'string'>; text: string };
}

/** Sends what was written under a post; gives its id. */
export const commenting: SubmissionKind<WrittenComment, number> = {
  name: 'comment',
  async send(services, { draft, ...written }) {
    const { replyId } = written;
    const onRefused = (code: Code) => {
      if (replyId && code === Code.NotFound) commentRecordsOf(services).note(replyId, { isGone: true });
    };
    return (await FeedComment.publish(written, onRefused))?.commentId;
  },

  async find({ currentUser }, { postId, replyId, content, image = '' }, since) {
    const isIt = (
      author: { userId: number } | undefined,
      one: Pick<Comment, 'content' | 'image' | 'releaseTime'>,
    ) =>
      author?.userId === currentUser.userId &&
      one.content === content &&
      nameOfPhoto(one.image) === nameOfPhoto(image) &&
      isSince(one.releaseTime, since);

    for await (const comment of allOf((last) => FeedComment.getCommentList(postId, last))) {
      const { commentId, subCount } = comment;
      if (!replyId) {
        if (isIt(comment.author, comment)) return commentId;
        // The newest come first.
        if (!isSince(comment.releaseTime, since)) return undefined;
      } else if (subCount > 0) {
        for await (const reply of allOf((last) => FeedComment.getCommentSubList(commentId, postId, last)))
          if (reply.replyId === replyId && isIt(reply.user, reply)) return reply.subCommentId;
      }
    }
    return undefined;
  },

  finish({ store }, { postId, draft }) {
    // The phone keeps the answer: the next visit begins with it.
    void FeedComment.getCommentList(postId, 0, true);
    // Its writer has it back, since nobody could tell him that it had arrived.
    if (draft && store.getString(draft.key) === draft.text) return store.remove(draft.key);
  },

  giveBack({ store }, { draft }) {
    if (!draft || store.getString(draft.key) === draft.text) return;
    const sent: KeptDraft = JSON.parse(draft.text);
    // What was written there meanwhile.
    const next = store.readJson<Partial<KeptDraft>>(draft.key, {});
    const text = sent.text + (next.text ?? '');
    const mentions = { ...next.mentions, ...sent.mentions };
    return store.setString(draft.key, JSON.stringify({ ...next, ...sent, text, mentions }));
  },

  tellUnmade: () => showToast(t('commentUnsent')),
};

/** Page by page, as far as somebody reads. */
async function* allOf<Item>(ask: (last: number) => Promise<{ list: Item[]; last: number } | undefined>) {
  let last = 0;
  do {
    const page = answered(await ask(last));
    yield* page.list;
    last = page.list.length > 0 ? page.last : 0;
  } while (last !== 0);
}
