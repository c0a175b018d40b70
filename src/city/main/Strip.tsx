/*
 * Provides the common frame of the tab's sections and the choice of what appears inside it.
 * `Strip` knows nothing about loading, so its title stays in place while `StripItems`, nested in
 * it, switches between contents.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { type TextKey, t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { useAutoRetry } from '@/ui_kit/feedback/useAutoRetry';
import { Icon } from '@/ui_kit/images/Icon';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import styles from './RegionView.module.css';

interface StripProps {
  title: TextKey;
  onMore?: () => void;
  children: ReactNode;
}

/** A part of the City tab, with a title and a button that opens the complete list. */
export const Strip = observer(function Strip({ title, onMore, children }: StripProps) {
  return (
    <section className={styles.strip}>
      <header className={styles.head}>
        <h2>{t(title)}</h2>
        {onMore && (
          <Pressable className={styles.more} press="none" onClick={onMore}>
            {t('more')}
            <Icon name="assets/images/arrow_right_10.svg" width={9} />
          </Pressable>
        )}
      </header>
      {children}
    </section>
  );
});

interface StripItemsProps {
  /**
   * Items are only counted here and never read, so lists of any item type fit, such as place
   * objects or user ids. The caller draws them in `children`.
   */
  list: Pick<PagedList<unknown>, 'items' | 'loaded' | 'failed' | 'refresh'>;
  skeleton: ReactNode;
  /** Shown if the region has no items. */
  placeholder: ReactNode;
  children: ReactNode;
}

/** Shows the items of a strip, or why there are none. */
export const StripItems = observer(function StripItems(props: StripItemsProps) {
  const { items, loaded, failed, refresh } = props.list;
  // This hook has to stay above the early returns, because React requires the same hooks on every
  // render.
  useAutoRetry(failed, refresh);
  // Existing items win over a failure: with three items and `failed` true, the three stay visible.
  // Only an empty list reaches the checks below, where neither `loaded` nor `failed` means that
  // the first load is still pending.
  if (items.length > 0) return props.children;
  if (loaded) return props.placeholder;
  return failed ? <FailedStrip onRetry={refresh} /> : props.skeleton;
});

const FailedStrip = observer(function FailedStrip({ onRetry }: { onRetry: () => unknown }) {
  return (
    <div className={styles.note}>
      {t('loadFailed')}
      <Pressable press="none" onClick={onRetry}>
        {t('retry')}
      </Pressable>
    </div>
  );
});
