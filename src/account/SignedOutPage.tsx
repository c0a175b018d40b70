import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import type { PageProps } from '@/app/navigation/routeTable';
import { t } from '@/app/texts/texts';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';

/** Where the app waits while nobody is logged in; it says why when a session has just ended. */
export default observer(function SignedOutPage({ info }: PageProps<'/login_login_main'>) {
  useEffect(() => {
    if (info) showTipDialog(info);
  }, [info]);
  return <EmptyPlaceholder text={t('text00062')} />;
});
