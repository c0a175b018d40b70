import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { TermsLink } from '../TermsLink';

/** What everyone who logs in agrees to. */
export const AgreementText = observer(function AgreementText({ className }: { className?: string }) {
  return (
    <p className={className}>
      {t('text00397')}
      <TermsLink page="terms" text="text00398" />
      {t('text00400')}
      <TermsLink page="privacy" text="text00401" />
      {t('text00403')}
    </p>
  );
});
