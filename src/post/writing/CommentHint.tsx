import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import type { CommentPanelController } from './CommentPanelController';

interface CommentHintProps {
  panel: CommentPanelController;
  className?: string;
}

/**
 * Looks like an empty text field and opens the comment panel. If the user can't comment, it shows why.
 */
export const CommentHint = observer(function CommentHint({ panel, className }: CommentHintProps) {
  const { restriction } = panel;
  return (
    <Pressable
      press="none"
      className={className}
      aria-disabled={restriction !== undefined}
      onClick={() => void panel.open()}
    >
      {t(restriction ?? 'commentInputHint')}
    </Pressable>
  );
});
