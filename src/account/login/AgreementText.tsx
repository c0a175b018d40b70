/*
 * Joins three translated fragments and two links into one paragraph in a fixed order, so each
 * translation has to read correctly between its neighbours.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { TermsLink } from '@/ui_kit/website/TermsLink';

/** The terms that users accept by logging in. */
export const AgreementText = observer(function AgreementText({ className }: { className?: string }) {
  return (
    <p className={className}>
      {t('byContinuingYouAgree')}
      <TermsLink page="terms" text="userTermsLink" />
      {t('and')}
      <TermsLink page="privacy" text="privacyPolicyLink" />
      {t('adultConfirmation')}
    </p>
  );
});
