import { observer } from 'mobx-react-lite';
import { website } from '@/app/addresses';
import type { PageProps } from '@/app/navigation/routeTable';
import { useBackHandler, useClose, usePageController } from '@/app/navigation/useLayer';
import { LoadingLogo } from '../feedback/LoadingLogo';
import { Page } from '../layout/Page';
import { FailedPlaceholder } from '../placeholders/EmptyPlaceholder';
import { AppText } from '../text/AppText';
import { InAppWebController } from './InAppWebController';
import styles from './InAppWebPage.module.css';
import { UnshownPage } from './UnshownPage';
import { WebFrame } from './WebFrame';

export default observer(function InAppWebPage(props: PageProps<'/other_common_website'>) {
  const { title, url = website.home } = props;
  const close = useClose();
  const web = usePageController((services) => new InAppWebController(services, url, close));
  useBackHandler(web.canGoBack ? () => web.back() : undefined);
  return (
    <Page
      title={
        <AppText size={15} weight="semibold">
          {title}
        </AppText>
      }
      scrolls={false}
      testId="website"
    >
      {web.visits.map(({ step, url: address, html, failed, isLost }) => (
        // What lies below keeps its place on the page for the way back.
        <div key={`${step} ${address}`} className={styles.visit} inert={step < web.visits.length - 1}>
          {!html && !failed && !isLost && (
            // Here and not over everything: whoever won't wait for a slow site goes back.
            <div className={styles.coming} data-testid="loading">
              <LoadingLogo size={50} />
            </div>
          )}
          {failed && <UnshownPage url={address} />}
          {isLost && <FailedPlaceholder onRetry={() => void web.visit(address, step)} />}
          {html && (
            <WebFrame
              html={html}
              title={title}
              onLink={(link) => web.follow(link)}
              onLost={() => web.lose(address, step)}
            />
          )}
        </div>
      ))}
    </Page>
  );
});
