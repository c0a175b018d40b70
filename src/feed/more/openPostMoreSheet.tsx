import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import type { PostEntry } from '../store/PostStore';
import { PostMoreSheet } from './PostMoreSheet';

/** What can be done about a post besides reading it. Answers `isDelete` when it is gone, from all lists as well. */
export function openPostMoreSheet(entry: PostEntry): Promise<{ isDelete: true } | undefined> {
  return showRoundedBottomSheet(<PostMoreSheet entry={entry} />);
}
