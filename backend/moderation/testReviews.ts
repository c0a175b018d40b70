import { systemAccounts } from '@/api/client/systemAccounts';
import { MINUTE } from '../clock';
import { TestBackend } from '../testBackend';

/** A back end for tests in which reviewers approve and reject what users publish. */
export class TestReviews extends TestBackend {
  /** Stores a picture that waits for its review, and returns its path. */
  uploadPicture(owner: number, name: string): string {
    const path = `quon-audit-test/ui/2026-05/${owner}_${name}.jpg`;
    this.backend.media.objects.put(path, { owner, contentType: 'image/jpeg', size: 1, review: 'waiting' });
    return path;
  }

  /** Lets a minute pass. The server then approves everything that still waits for a review. */
  approveRest(): void {
    this.clockOffset += MINUTE;
    this.backend.reviews.approveDue();
  }

  /** The English texts that tell a user about the results of reviews. */
  resultsFor(userId: number): string[] {
    return this.noticesTo(userId, systemAccounts.reviews);
  }
}
