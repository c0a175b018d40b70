import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { TermsLink } from '../TermsLink';

/** What everyone who logs in agrees to. */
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
