import { untilReachable } from '@/api/client/untilReachable';
import type { Services } from '@/app/services';
import type { SubmissionKind } from '@/app/sync/SubmissionKind';
import { submissionsOf } from '@/app/sync/Submissions';
import { showAlreadyPublished } from '../showAlreadyPublished';
import { findPublishedPost } from './findPublishedPost';
import { postDraftsOf, type StoredPostDraft } from './PostDrafts';

/**
 * Deletes a draft. If the server hasn't confirmed an earlier attempt to publish it, checks whether the post
 * is online.
 */
export function discardPost(services: Services, draft: StoredPostDraft): Promise<void> {
  if (draft.sent) void submissionsOf(services).submit(discardedPostSubmission, draft.sent);
  return postDraftsOf(services).remove(draft.id);
}

/**
 * Checks whether a discarded draft was published after all. As a submission, the check continues after a
 * restart of the app.
 */
export const discardedPostSubmission: SubmissionKind<StoredPostDraft, true> = {
  name: 'discarded_post',
  send: reportIfPublished,
  findExisting: reportIfPublished,
  // The user has discarded the draft, so a failed check isn't worth a message.
  onUnconfirmed() {},
};

async function reportIfPublished({ currentUser }: Services, draft: StoredPostDraft): Promise<true> {
  const { signal } = currentUser.session;
  await untilReachable(0);
  const published = await findPublishedPost(draft, draft.id, signal);
  if (published) await showAlreadyPublished(published);
  return true;
}
