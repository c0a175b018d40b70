import { observer } from 'mobx-react-lite';
import { SnsCall } from '@/api/client/sns';
import type { GetCallResultReply } from '@/api/schema/gen/sns/v1/sns_pb';
import { website } from '@/app/addresses';
import { CachedQuery } from '@/app/CachedQuery';
import type { PageController } from '@/app/navigation/Layer';
import { navigator } from '@/app/navigation/Navigator';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { PageProps } from '@/app/navigation/routeTable';
import { usePageController } from '@/app/navigation/useLayer';
import { type Services, useServices } from '@/app/services';
import { t, tCount } from '@/app/texts/texts';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { PicturePage } from '@/ui_kit/layout/PicturePage';
import { EmptyPlaceholder, FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { callCountdownOf } from './CallCountdown';
import { openSparkleSheet } from './openSparkleSheet';
import styles from './SparkleResultPage.module.css';
import { VisitorFaces } from './VisitorFaces';

/** Loads the results of a Sparkle (a paid promotion of the user's profile) that has ended. */
class SparkleResultController implements PageController {
  readonly query = new CachedQuery((onMissing) => SnsCall.getCallResult(this.callId, onMissing));

  constructor(
    private readonly services: Services,
    private readonly callId: number,
  ) {}

  ready(): void {
    // Updates the status of the user's Sparkle, because other pages may still show it as running.
    void callCountdownOf(this.services).load();
    void this.query.open();
  }
}

export default observer(function SparkleResultPage({ callId }: PageProps<'/convo_calling_done'>) {
  const { query } = usePageController((services) => new SparkleResultController(services, callId));
  const { reply: result } = query;
  const services = useServices();
  return (
    <PicturePage
      title={t('sparkleDetails')}
      picture={<Megaphone />}
      pictureHeight={60}
      bottom={
        result && (
          <footer className={styles.again}>
            <GradientActionButton width={345} onClick={() => continueSparkle(services)}>
              {t('sparkleContinue')}
            </GradientActionButton>
          </footer>
        )
      }
      testId="calling_done"
    >
      {result ? (
        <div className={styles.content}>
          <header className={styles.heading}>
            <h2>{t('sparkleCompleted')}</h2>
            {t('sparkleTime')}
            <b>{result.startTime}</b>
          </header>
          <Analytics result={result} />
          <Faq />
        </div>
      ) : (
        <NoResult query={query} />
      )}
    </PicturePage>
  );
});

/** Shows why there is no result. Shows nothing while the result is loading. */
const NoResult = observer(function NoResult({ query }: Pick<SparkleResultController, 'query'>) {
  const { isMissing, hasFailed, load } = query;
  if (!isMissing && !hasFailed) return null;
  return (
    <div className={styles.content}>
      <section className={styles.card}>
        {isMissing ? <EmptyPlaceholder /> : <FailedPlaceholder onRetry={load} />}
      </section>
    </div>
  );
});

const Megaphone = () => (
  <>
    <AppImage
      className={styles.picture}
      source="asset"
      path="assets/source/call_done_bg.webp"
      width={375}
      height={341}
      fit="cover"
    />
    <AppImage
      className={styles.horn}
      source="asset"
      path="assets/images/call_pay_top.svg"
      width={168}
      height={113}
    />
  </>
);

/** Returns to the Messages tab, and offers the user a new Sparkle (a paid promotion) there. */
function continueSparkle(services: Services): void {
  void openNamedRoute('/');
  // A page with unsaved changes stays open and asks the user first. In that case, do nothing else.
  if (navigator.openLayers.length > 1) return;
  services.root?.showTab('chat');
  void openSparkleSheet(services);
}

/** The positions of the labels below the curve, as shares of the total number of views. */
const AXIS_SHARES = [0, 0.2, 0.4, 0.6, 0.8, 1];

const Analytics = observer(function Analytics({ result }: { result: GetCallResultReply }) {
  const { multiple, profileViews, homepageViews, topVisitorAvatars } = result;
  return (
    <section className={styles.card}>
      <h3>{t('sparkleAnalytics')}</h3>
      <p className={styles.fact}>{bracketHighlightText(t('sparkleTimesExposure', { x: multiple }))}</p>
      <p className={styles.fact}>
        {bracketHighlightText(tCount(profileViews, 'seenByPerson', 'seenByPeople'))}
      </p>
      <AppImage
        className={styles.curve}
        source="asset"
        path="assets/source/call_done_line.svg"
        width={275}
        height={125}
      />
      <p className={styles.axis}>
        {AXIS_SHARES.map((share) => (
          <span key={share}>{Math.round(multiple * share)}</span>
        ))}
      </p>
      <div className={styles.visitors}>
        <p>
          <b>{homepageViews}</b>
          {t('sparkleVisitors')}
        </p>
        <VisitorFaces faces={topVisitorAvatars} size={46} />
      </div>
    </section>
  );
});

/** Highlights numbers in square brackets, and removes the brackets. */
function bracketHighlightText(text: string) {
  // `split` includes the numbers that the pattern captures, so every second part is a number.
  const parts = text.split(/\[(\d+)\]/);
  return parts.map((part, index) => {
    const isNumber = index % 2 === 1;
    return isNumber ? <b key={part}>{part}</b> : part && <i key={part}>{part}</i>;
  });
}

const Faq = observer(function Faq() {
  const open = () =>
    openNamedRoute('/other_common_website', { title: t('sparkleFaq'), url: website.sparkleFaq });
  return (
    <Pressable press="row" className={styles.faq} onClick={open}>
      <b>{t('faq')}</b>
      <span>{t('howToGetExposure')}</span>
      <Icon name="assets/images/button_right_9.svg" width={9} color="var(--placeholder)" />
    </Pressable>
  );
});
