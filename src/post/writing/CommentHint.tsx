import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import type { CommentPanelController } from './CommentPanelController';

interface CommentHintProps {
  panel: CommentPanelController;
  className?: string;
}

/**
 * Looks like an empty text field and opens the comment panel. If the user can't comment, it shows the reason.
 */
export const CommentHint = observer(function CommentHint({ panel, className }: CommentHintProps) {
  const { permission } = panel;
  const canComment = permission === 'ok';
  return (
    <Pressable
      press="none"
      className={className}
      aria-disabled={!canComment}
      onClick={() => void panel.open()}
    >
      {t(canComment ? 'commentInputHint' : permission)}
    </Pressable>
  );
});
