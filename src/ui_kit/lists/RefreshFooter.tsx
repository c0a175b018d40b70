import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import type { MoreState } from './PagedList';
import styles from './RefreshFooter.module.css';

const texts: Record<MoreState, () => string> = {
  idle: () => t('text00040'),
  loading: () => t('text00042'),
  ended: () => '——  THE END  ——',
  failed: () => t('text00041'),
};

export const RefreshFooter = observer(function RefreshFooter({
  more,
  low,
}: {
  more: MoreState;
  low: boolean;
}) {
  return (
    <p className={styles.footer} data-low={low}>
      {texts[more]()}
    </p>
  );
});
