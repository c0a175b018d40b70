/*
 * Shows the form for a new place and swaps it for a confirmation once `form.isSent` becomes true.
 * Both views belong to the same page, so no navigation happens in between.
 */
import { observer } from 'mobx-react-lite';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Page } from '@/ui_kit/layout/Page';
import { PlaceCreateController } from './PlaceCreateController';
import styles from './PlaceCreatePage.module.css';
import { PlaceFormView } from './PlaceFormView';

export default observer(function PlaceCreatePage() {
  // `submit` still works when detached from the controller, because the controller is made
  // observable with `autoBind`.
  const { form, submit } = usePageController((services) => new PlaceCreateController(services));
  if (form.isSent) return <Submitted />;
  return (
    <Page title={t('addPlace')} testId="club_create">
      <PlaceFormView form={form} isReady={!form.missingFieldMessage} onSubmit={submit} />
    </Page>
  );
});

const Submitted = observer(function Submitted() {
  // Called below without arguments, since passing `close` itself as the handler would hand it the
  // click event as a result.
  const close = useClose();
  return (
    <Page bar={false} testId="club_submitted">
      <div className={styles.done}>
        <AppImage source="asset" path="assets/images/submit_done_85.svg" width={85} />
        <h1>{t('submitted')}</h1>
        <p>{t('placeSubmitted')}</p>
        <AppButton width={175} height={36} radius={21} labelSize={14} onClick={() => close()}>
          {t('back')}
        </AppButton>
      </div>
    </Page>
  );
});
