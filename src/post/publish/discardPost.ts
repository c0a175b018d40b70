import { untilReachable } from '@/api/client/untilReachable';
import type { Services } from '@/app/services';
import type { SubmissionKind } from '@/app/sync/SubmissionKind';
import { submissionsOf } from '@/app/sync/Submissions';
import { showAlreadyPublished } from '../showAlreadyPublished';
import { findPublishedPost } from './findPublishedPost';
import { postDraftsOf, type StoredPostDraft } from './PostDrafts';

/**
 * Deletes a draft. If the server didn't answer an earlier attempt to publish it, checks in the background
 * whether the post was published anyway.
 */
export function discardPost(services: Services, draft: StoredPostDraft): Promise<void> {
  if (draft.sent) void submissionsOf(services).submit(discardedPostSubmission, draft.sent);
  return postDraftsOf(services).remove(draft.id);
}

/**
 * Checks whether a discarded draft was published after all. The check is a submission, so that it continues
 * after a restart of the app.
 */
export const discardedPostSubmission: SubmissionKind<StoredPostDraft, true> = {
  name: 'discarded_post',
  send: reportIfPublished,
  findExisting: reportIfPublished,
  // Don't show the general error message if the check fails, because the user has discarded the draft anyway.
  onUnanswered() {},
};

async function reportIfPublished({ currentUser }: Services, draft: StoredPostDraft): Promise<true> {
  const { signal } = currentUser.session;
  await untilReachable(0);
  const published = await findPublishedPost(draft, draft.id, signal);
  if (published) await showAlreadyPublished(published);
  return true;
}
