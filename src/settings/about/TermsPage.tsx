/*
 * Lists the legal documents as rows, each of which opens its address in the common web page route,
 * with the translated name in Chinese title marks as the title.
 */
import { observer } from 'mobx-react-lite';
import { website } from '@/app/addresses';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { type TextKey, t } from '@/app/texts/texts';
import { Page } from '@/ui_kit/layout/Page';
import { Row, RowCard } from '@/ui_kit/rows/Row';

/**
 * The rows appear in this order. A text key also serves as the React key of its row, so no key may
 * occur twice.
 */
const documents: [TextKey, string][] = [
  ['userTerms', website.terms],
  ['privacyPolicy', website.privacy],
  ['valueAddedTermsRow', website.valueAddedTerms],
  ['sparkTermsRow', website.sparkTerms],
  ['contentPolicy', website.contentPolicy],
];

export default observer(function TermsPage() {
  return (
    <Page title={t('termsAndPolicies')} background="gray" testId="setting_terms">
      <RowCard>
        {documents.map(([name, url]) => (
          <Row
            key={name}
            title={t(name)}
            onClick={() => openNamedRoute('/other_common_website', { title: `《${t(name)}》`, url })}
          />
        ))}
      </RowCard>
    </Page>
  );
});
