import { reaction } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import type { KeyValueStore } from '@/app/stores/KeyValueStore';
import type { KeyOf } from '@/app/stores/storedKeys';
import type { LocalPath } from '@/device/files';
import type { Mentions } from '@/ui_kit/richtext/parseRichText';
import { type Comment, commentStoreOf } from '../comments/Comment';

/** The comment to which a new comment replies. */
export type ReplyTarget = Pick<Comment, 'id' | 'author'>;

/** The format of drafts on phones. The names of the properties can't change. */
export interface StoredCommentDraft {
  /** The comment to which the draft replies. */
  answered?: ReplyTarget;
  text: string;
  mentions: Mentions;
  image?: LocalPath;
  /** The path of the uploaded image on the server. */
  uploaded?: string;
}

/**
 * A copy of the draft of a comment that is being sent. If sending fails, the draft is restored from this copy.
 * The copy is stored as well, so the names of its properties can't change either.
 */
export interface SentDraft {
  /** The key under which the draft was stored. */
  key: KeyOf<'string'>;
  /** The whole `StoredCommentDraft` as JSON, not just its text. */
  text: string;
}

/**
 * Stores the comment that the user is writing. `commentSubmission` can change the stored draft in the
 * background, for example to restore an earlier comment that couldn't be sent.
 */
export class CommentDraftStorage {
  /** The draft that the page read or saved most recently, as JSON. */
  private knownJson = '';

  constructor(
    private readonly store: KeyValueStore,
    private readonly key: KeyOf<'string'>,
  ) {}

  /** Stores the `StoredCommentDraft` as JSON. An empty string removes the draft. */
  save(json: string): void {
    this.knownJson = json;
    void (json ? this.store.setString(this.key, json) : this.store.remove(this.key));
  }

  /**
   * Calls the listener if there is a stored draft, and whenever the stored draft is changed in the
   * background. If the draft was removed or is damaged, the listener receives an empty object.
   */
  subscribe(listener: (draft: Partial<StoredCommentDraft>) => void): Disposer {
    const onStored = (json: string) => {
      if (json === this.knownJson) return;
      this.knownJson = json;
      listener(this.store.readJson(this.key, {}));
    };
    return reaction(() => this.store.getString(this.key), onStored, { fireImmediately: true });
  }
}

/** Whether the draft was restored because sending failed, and the user hasn't changed it since. */
export const isRestored = (store: KeyValueStore, { key, text: json }: SentDraft) =>
  store.getString(key) === json;

/**
 * Restores the draft of an unsent comment. If the user has begun another comment in the meantime, merges both
 * into one draft.
 */
export function restoreSentDraft(services: Services, sent: SentDraft): Promise<unknown> {
  const unsent: StoredCommentDraft = JSON.parse(sent.text);
  const next = readNextDraft(services.store, sent);
  const exists = (comment?: ReplyTarget) =>
    comment !== undefined && !commentStoreOf(services).get(comment.id)?.isDeleted;
  // A comment has only one image. Its path and the path of its upload must come from the same draft.
  const { image, uploaded } = unsent.image ? unsent : next;
  const restored: StoredCommentDraft = {
    // If only one of the drafts is a reply, the merged draft is a reply, too. If the comment to which it replies
    // was deleted, the draft becomes a comment on the post.
    answered: [unsent.answered, next.answered].find(exists),
    text: unsent.text + (next.text ?? ''),
    mentions: { ...next.mentions, ...unsent.mentions },
    image,
    uploaded,
  };
  return services.store.setString(sent.key, JSON.stringify(restored));
}

/** Returns what the user has written since the comment was sent. */
function readNextDraft(store: KeyValueStore, sent: SentDraft): Partial<StoredCommentDraft> {
  // If the app was closed during the submission, the sent draft itself may still be stored.
  return isRestored(store, sent) ? {} : store.readJson(sent.key, {});
}
