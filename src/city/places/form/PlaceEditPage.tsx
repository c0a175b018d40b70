/*
 * Opens the form with the fields of an existing place. Submitting requires a change as well as
 * complete fields, and leaving with changes goes through `confirmLeave`.
 */
import { observer } from 'mobx-react-lite';
import type { PageProps } from '@/app/navigation/routeTable';
import { useClose, useLeaveHandler, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Page } from '@/ui_kit/layout/Page';
import { PlaceEditController } from './PlaceEditController';
import { PlaceFormView } from './PlaceFormView';

/**
 * `isCreate` is used as `isRejected`: true unlocks the category and the name, and the default
 * false keeps them fixed.
 */
export default observer(function PlaceEditPage({
  clubInfo: place,
  isCreate: isRejected = false,
}: PageProps<'/nearby_club_update'>) {
  const close = useClose<{ edit: true }>();
  const { form, save, confirmLeave } = usePageController(
    (services) => new PlaceEditController(services, place, isRejected, close),
  );
  // Without changes there is nothing to discard, so no handler is set.
  useLeaveHandler(form.isChanged ? confirmLeave : undefined);
  return (
    <Page title={t('updatePlace')} testId="club_update">
      <PlaceFormView form={form} isReady={form.isChanged && !form.missingFieldMessage} onSubmit={save} />
    </Page>
  );
});
