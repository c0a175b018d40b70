import type { UserMeta } from '@/api/schema/gen/sns/v1/sns_pb';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { MentionPicker } from './MentionPicker';

/** Lets the user choose somebody to mention; nothing when the sheet is dismissed. */
export const pickMention = () => showRoundedBottomSheet<UserMeta>(<MentionPicker />);
