import type { SentDraft } from './CommentDraftStorage';

/** A comment on a post, or a reply to another comment. Stored on the phone until the server answers. */
export interface CommentInput {
  postId: number;
  /** The id of the comment or reply to which this one replies. */
  replyId?: number;
  content: string;
  /** The path of the uploaded image on the server. */
  image?: string;
  mentions?: Record<string, number>;
  draft?: SentDraft;
}
