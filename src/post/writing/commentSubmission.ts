import { Code } from '@connectrpc/connect';
import { FeedComment } from '@/api/client/feed';
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Services } from '@/app/services';
import type { KeyOf } from '@/app/stores/storedKeys';
import { photoKey } from '@/app/sync/photoKey';
import { requireReply } from '@/app/sync/requireReply';
import type { SubmissionKind } from '@/app/sync/SubmissionKind';
import { t } from '@/app/texts/texts';
import { canBeAfter } from '@/app/timeLabels';
import type { LocalPath } from '@/device/files';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { showToast } from '@/ui_kit/feedback/overlay';
import type { Mentions } from '@/ui_kit/richtext/parseRichText';
import { type Comment, commentStoreOf, createComment, createReply } from '../comments/Comment';
import { showAlreadyPublished } from '../showAlreadyPublished';

/** The comment to which a new comment replies. */
export type ReplyTarget = Pick<Comment, 'id' | 'author'>;

/** A comment draft as it is stored on the phone. */
export interface StoredCommentDraft {
  /** The comment to which the draft replies. */
  answered?: ReplyTarget;
  text: string;
  mentions: Mentions;
  image?: LocalPath;
  /** The path of the uploaded image on the server. */
  uploaded?: string;
}

/** A comment on a post, or a reply to another comment. Stored on the phone until the server answers. */
export interface CommentInput {
  postId: number;
  /** The id of the comment or reply to which this one replies. */
  replyId?: number;
  content: string;
  /** The path of the uploaded image on the server. */
  image?: string;
  mentions?: Record<string, number>;
  draft?: DraftBackup;
}

/** The draft from which a comment was sent. If sending fails, the draft is restored from this. */
interface DraftBackup {
  /** The key under which the draft was stored. */
  key: KeyOf<'string'>;
  /** The `StoredCommentDraft` as JSON. */
  text: string;
}

/** Sends a comment, and resolves to its id. */
export const commentSubmission: SubmissionKind<CommentInput, number> = {
  name: 'comment',
  async send(services, { draft, ...written }) {
    const { replyId } = written;
    const onRefused = (code: Code) => {
      if (replyId && code === Code.NotFound) commentStoreOf(services).patch(replyId, { isDeleted: true });
    };
    return (await FeedComment.publish(written, onRefused))?.commentId;
  },

  async findExisting({ currentUser }, { postId, replyId, content, image = '' }, since) {
    const candidates = replyId ? repliesTo(replyId, postId) : commentsSince(since, postId);
    for await (const candidate of candidates) {
      const isSame =
        candidate.author?.userId === currentUser.userId &&
        candidate.content === content &&
        photoKey(candidate.image) === photoKey(image) &&
        canBeAfter(candidate.releaseTime, since);
      if (isSame) return candidate.id;
    }
    return undefined;
  },

  onSuccess({ store }, { postId, draft }) {
    // Updates the cached list, which the post's page shows first.
    void FeedComment.getCommentList(postId, 0, true);
    // The draft was restored because the server didn't answer, but the comment has arrived after all.
    if (draft && store.getString(draft.key) === draft.text) return store.remove(draft.key);
  },

  rollback(services, { draft }) {
    if (!draft) return;
    const sentDraft: StoredCommentDraft = JSON.parse(draft.text);
    const { answered } = sentDraft;
    const isAnsweredDeleted = answered && commentStoreOf(services).get(answered.id)?.isDeleted;
    // Nobody can reply to a deleted comment, so the draft becomes a comment on the post.
    if (isAnsweredDeleted) delete sentDraft.answered;
    return restoreDraft(services.store, draft, sentDraft);
  },

  async onFoundLater(services, { postId, content, draft }, commentId) {
    if (!draft || services.store.getString(draft.key) === draft.text) return;
    const posts = postStoreOf(services);
    await posts.loadDetail(postId, { silent: true });
    const { type } = posts.post(postId) ?? { type: PostType.PICTURE };
    await showAlreadyPublished({ content, postId, type, commentId });
  },

  onAbandoned: () => showToast(t('commentUnsent')),
};

/** Restores the draft of an unsent comment, and appends the text that the user has typed in the meantime. */
function restoreDraft(
  store: Services['store'],
  { key, text: sentText }: DraftBackup,
  sentDraft: StoredCommentDraft,
): unknown {
  const isAlreadyRestored = store.getString(key) === sentText;
  const nextDraft = isAlreadyRestored ? {} : store.readJson<Partial<StoredCommentDraft>>(key, {});
  const restored: StoredCommentDraft = {
    ...nextDraft,
    ...sentDraft,
    text: sentDraft.text + (nextDraft.text ?? ''),
    mentions: { ...nextDraft.mentions, ...sentDraft.mentions },
  };
  return store.setString(key, JSON.stringify(restored));
}

/** Yields the comments since a time. The server lists the newest first, so an older one ends the search. */
async function* commentsSince(since: number, postId: number): AsyncGenerator<Comment> {
  for await (const comment of itemsOf((last) => FeedComment.getCommentList(postId, last))) {
    if (!canBeAfter(comment.releaseTime, since)) return;
    yield createComment(comment);
  }
}

/** Yields the replies to a comment or to another reply. */
async function* repliesTo(replyId: number, postId: number): AsyncGenerator<Comment> {
  for await (const { commentId, subCount } of itemsOf((last) => FeedComment.getCommentList(postId, last))) {
    if (subCount === 0) continue;
    for await (const reply of itemsOf((last) => FeedComment.getCommentSubList(commentId, postId, last)))
      if (reply.replyId === replyId) yield createReply(reply);
  }
}

/** Yields the items of all pages. Loads the next page only when the caller has read the previous one. */
async function* itemsOf<Item>(
  loadPage: (last: number) => Promise<{ list: Item[]; last: number } | undefined>,
) {
  let last = 0;
  do {
    const page = requireReply(await loadPage(last));
    yield* page.list;
    last = page.list.length > 0 ? page.last : 0;
  } while (last !== 0);
}
