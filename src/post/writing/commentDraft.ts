import type { KeyValueStore } from '@/app/stores/KeyValueStore';
import type { LocalPath } from '@/device/files';
import type { Mentions } from '@/ui_kit/richtext/parseRichText';

/** A comment that waits unsent. It belongs to its post and to the account that wrote it. */
export interface CommentDraft {
  text: string;
  mentions: Mentions;
  image?: LocalPath;
}

export type DraftKey = `${number}_comment_draft_${number}`;

export function readCommentDraft(store: KeyValueStore, key: DraftKey): CommentDraft {
  const kept = store.getString(key);
  return kept ? JSON.parse(kept) : { text: '', mentions: {} };
}

export function keepCommentDraft(store: KeyValueStore, key: DraftKey, draft: CommentDraft): Promise<void> {
  const isEmpty = draft.text === '' && !draft.image;
  return isEmpty ? store.remove(key) : store.setString(key, JSON.stringify(draft));
}
