/*
 * Draws a placeholder page under the tab's translated label; as a default export, it can be what a
 * tab's `load` imports.
 */
import { observer } from 'mobx-react-lite';
import { Page } from '@/ui_kit/layout/Page';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { t } from '../texts/texts';
import type { RootTabProps } from './RootTab';

/** Stands where no subsystem has brought a page. */
export default observer(function EmptyTab({ tab }: RootTabProps) {
  return (
    <Page title={t(tab.label)} onBack={false}>
      <EmptyPlaceholder />
    </Page>
  );
});
