import { observer } from 'mobx-react-lite';
import type { PageProps } from '@/app/navigation/routeTable';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Page } from '@/ui_kit/layout/Page';
import { PlaceEditController } from './PlaceEditController';
import { PlaceFormView } from './PlaceFormView';

export default observer(function PlaceEditPage({ clubInfo, isCreate }: PageProps<'/nearby_club_update'>) {
  const close = useClose<{ edit: true }>();
  const { form, isChanged, save } = usePageController(
    (services) => new PlaceEditController(services, clubInfo, () => close({ edit: true })),
  );
  return (
    <Page title={t('updatePlace')} testId="club_update">
      <PlaceFormView form={form} isNamed={!isCreate} isReady={isChanged && !form.missing} onSubmit={save} />
    </Page>
  );
});
