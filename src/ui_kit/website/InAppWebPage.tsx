/*
 * Draws the history that the controller keeps, with one layer for each visit and the last one
 * active. The status of a visit selects what its layer shows: a logo, a blocked page, a retry
 * placeholder or the framed page. Events flow back into the controller, which changes the visits,
 * and the observer then renders again.
 */
import { observer } from 'mobx-react-lite';
import { website } from '@/app/addresses';
import type { PageProps } from '@/app/navigation/routeTable';
import { useBackHandler, useClose, usePageController } from '@/app/navigation/useLayer';
import { LoadingLogo } from '../feedback/LoadingLogo';
import { Page } from '../layout/Page';
import { FailedPlaceholder } from '../placeholders/EmptyPlaceholder';
import { AppText } from '../text/AppText';
import { BlockedPage } from './BlockedPage';
import { InAppWebController } from './InAppWebController';
import styles from './InAppWebPage.module.css';
import { WebFrame } from './WebFrame';

export default observer(function InAppWebPage(props: PageProps<'/other_common_website'>) {
  const { title, url: firstUrl = website.home } = props;
  const close = useClose();
  const web = usePageController((services) => new InAppWebController(services, firstUrl, close));
  // `back` must not run on the last remaining visit, so the handler exists only while there is an
  // earlier one.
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
      {web.visits.map((visit, step) => {
        const { url, status, html } = visit;
        // The key joins position and URL, so a different page at the same position gets new
        // elements. For example, after going back from step 1, another link also becomes step 1
        // but doesn't inherit the old frame.
        return (
          // Earlier pages stay below the current one, so that they keep their scroll position.
          // biome-ignore lint/suspicious/noArrayIndexKey: the history only grows and shrinks at its end
          <div key={`${step} ${url}`} className={styles.visit} inert={step < web.visits.length - 1}>
            {status === 'loading' && (
              // Don't use the app's loading overlay here, because it blocks the back button.
              <div className={styles.loading} data-testid="loading">
                <LoadingLogo size={50} />
              </div>
            )}
            {status === 'blocked' && <BlockedPage url={url} />}
            {status === 'offline' && <FailedPlaceholder onRetry={() => void web.loadVisit(visit)} />}
            {status === 'loaded' && (
              <WebFrame
                html={html!}
                title={title}
                onLink={(link) => web.openLink(link)}
                onReplaced={() => web.block(visit)}
              />
            )}
          </div>
        );
      })}
    </Page>
  );
});
