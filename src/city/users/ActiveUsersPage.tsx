/*
 * Connects the generic people browser to the people of one region. `PeopleBrowser` supplies the
 * filter, `makeActiveUserList` builds the list for it, and `PeopleBrowserView` displays the
 * result.
 */
import { observer } from 'mobx-react-lite';
import type { PageProps } from '@/app/navigation/routeTable';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { PeopleBrowser } from '@/map/near/PeopleBrowser';
import { PeopleBrowserView } from '@/map/near/PeopleBrowserView';
import { makeActiveUserList } from './makeActiveUserList';

export default observer(function ActiveUsersPage({ adminCode }: PageProps<'/nearby_nearby_users'>) {
  const page = usePageController(
    (services) => new PeopleBrowser(services, (filter) => makeActiveUserList(services, adminCode, filter)),
  );
  return <PeopleBrowserView page={page} title={t('activeUsers')} testId="nearby_users" />;
});
