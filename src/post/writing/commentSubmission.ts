import { Code } from '@connectrpc/connect';
import { FeedComment } from '@/api/client/feed';
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import type { KeyOf } from '@/app/stores/storedKeys';
import { photoKey } from '@/app/sync/photoKey';
import { requireReply, type SubmissionKind } from '@/app/sync/Submissions';
import { t } from '@/app/texts/texts';
import { canBeAfter } from '@/app/timeLabels';
import type { LocalPath } from '@/device/files';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { showToast } from '@/ui_kit/feedback/overlay';
import type { Mentions } from '@/ui_kit/richtext/parseRichText';
import { type Comment, commentOf, commentStoreOf, replyOf } from '../comments/Comment';
import { showAlreadyPublished } from '../showAlreadyPublished';

/** A comment as far as somebody answers it. */
export type Answered = Pick<Comment, 'id' | 'author'>;

/** What the phone keeps of a field in which somebody writes. */
export interface StoredCommentDraft {
  answered?: Answered;
  text: string;
  mentions: Mentions;
  image?: LocalPath;
  uploaded?: string;
}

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
export const commentSubmission: SubmissionKind<WrittenComment, number> = {
  name: 'comment',
  async send(services, { draft, ...written }) {
    const { replyId } = written;
    const onRefused = (code: Code) => {
      if (replyId && code === Code.NotFound) commentStoreOf(services).patch(replyId, { isGone: true });
    };
    return (await FeedComment.publish(written, onRefused))?.commentId;
  },

  async findExisting({ currentUser }, { postId, replyId, content, image = '' }, since) {
    for await (const one of replyId ? repliesTo(replyId, postId) : commentsSince(since, postId)) {
      const isIt =
        one.author?.userId === currentUser.userId &&
        one.content === content &&
        photoKey(one.image) === photoKey(image) &&
        canBeAfter(one.releaseTime, since);
      if (isIt) return one.id;
    }
    return undefined;
  },

  onSuccess({ store }, { postId, draft }) {
    // The phone keeps the answer: the next visit begins with it.
    void FeedComment.getCommentList(postId, 0, true);
    // Its writer has it back, since nobody could tell him that it had arrived.
    if (draft && store.getString(draft.key) === draft.text) return store.remove(draft.key);
  },

  rollback({ store }, { draft }) {
    if (!draft || store.getString(draft.key) === draft.text) return;
    const sent: StoredCommentDraft = JSON.parse(draft.text);
    // What was written there meanwhile.
    const next = store.readJson<Partial<StoredCommentDraft>>(draft.key, {});
    const text = sent.text + (next.text ?? '');
    const mentions = { ...next.mentions, ...sent.mentions };
    return store.setString(draft.key, JSON.stringify({ ...next, ...sent, text, mentions }));
  },

  async onFoundLater(services, { postId, content, draft }, commentId) {
    if (!draft || services.store.getString(draft.key) === draft.text) return;
    const posts = postStoreOf(services);
    await posts.loadDetail(postId, true);
    const { type } = posts.post(postId) ?? { type: PostType.PICTURE };
    await showAlreadyPublished({ content, postId, type, commentId });
  },

  onAbandoned: () => showToast(t('commentUnsent')),
};

/** The newest come first. */
async function* commentsSince(since: number, postId: number): AsyncGenerator<Comment> {
  for await (const comment of allOf((last) => FeedComment.getCommentList(postId, last))) {
    if (!canBeAfter(comment.releaseTime, since)) return;
    yield commentOf(comment);
  }
}

async function* repliesTo(replyId: number, postId: number): AsyncGenerator<Comment> {
  for await (const { commentId, subCount } of allOf((last) => FeedComment.getCommentList(postId, last))) {
    if (subCount === 0) continue;
    for await (const reply of allOf((last) => FeedComment.getCommentSubList(commentId, postId, last)))
      if (reply.replyId === replyId) yield replyOf(reply);
  }
}

/** Page by page, as far as somebody reads. */
async function* allOf<Item>(loadPage: (last: number) => Promise<{ list: Item[]; last: number } | undefined>) {
  let last = 0;
  do {
    const page = requireReply(await loadPage(last));
    yield* page.list;
    last = page.list.length > 0 ? page.last : 0;
  } while (last !== 0);
}
