/*
 * Draws a small icon button that hands its post entry to `openPostMoreSheet` when tapped.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable, type PressableProps } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { openPostMoreSheet } from '../more/openPostMoreSheet';
import type { PostEntry } from '../store/PostStore';

/** Opens the menu of a post. */
export const MoreButton = observer(function MoreButton(props: PressableProps & { entry: PostEntry }) {
  const { entry, ...rest } = props;
  // `rest` comes last, so a `label` or `onClick` from the caller replaces the one set here.
  return (
    <Pressable isSmall label={t('more')} onClick={() => openPostMoreSheet(entry)} {...rest}>
      <Icon name="assets/images/icon_more_18.svg" width={18} />
    </Pressable>
  );
});
