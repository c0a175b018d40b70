/*
 * Lets the user report a place in two steps on one page. Until an issue is chosen from the radio
 * group, neither the submit button nor the fields for pictures and details are rendered. The
 * component keeps no state itself: taps and typing go to the controller, and as a mobx observer it
 * renders again when a value it has read changes.
 */
import { observer } from 'mobx-react-lite';
import type { PageProps } from '@/app/navigation/routeTable';
import { useBackHandler, useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { useConfirmDiscard } from '@/ui_kit/dialogs/confirmDiscard';
import { AppTextArea } from '@/ui_kit/inputs/AppTextArea';
import { Page } from '@/ui_kit/layout/Page';
import { EvidenceStrip } from './EvidenceStrip';
import { PlaceReportController, placeIssues } from './PlaceReportController';
import styles from './ReportPage.module.css';

export default observer(function PlaceReportPage(props: PageProps<'/nearby_club_feedback'>) {
  const place = { id: props.clubId, name: props.clubName };
  const close = useClose();
  // The controller gets `close` because nothing in this component calls it: leaving the page after
  // a report is up to the controller.
  const report = usePageController((services) => new PlaceReportController(services, place, close));
  // Only typed details or added pictures count as input that could be lost. A chosen issue alone
  // doesn't, as a single tap chooses it again.
  useConfirmDiscard(report.details !== '' || report.evidence.pictures.length > 0);
  // The page stays open while the report is being sent, so that the text isn't lost if the server refuses it.
  const stayOpen = () => {};
  // The empty function takes the place of the usual back action while sending. At other times no
  // handler is passed.
  useBackHandler(report.isSending ? stayOpen : undefined);
  return (
    <Page
      title={t('reportPlace')}
      testId="club_feedback"
      bottom={
        report.issue && (
          <footer className={styles.footer}>
            <GradientActionButton busy={report.isSending} onClick={report.submit}>
              {t('submit')}
            </GradientActionButton>
          </footer>
        )
      }
    >
      <div className={styles.form}>
        <h2 className={styles.heading}>{t('placeIssueType')}</h2>
        <div className={styles.issues} role="radiogroup" aria-label={t('placeIssueType')}>
          {placeIssues.map((issue) => (
            <Pressable
              key={issue}
              role="radio"
              aria-checked={issue === report.issue}
              className={styles.issue}
              onClick={() => report.chooseIssue(issue)}
            >
              {t(issue)}
            </Pressable>
          ))}
        </div>
        {report.issue && (
          <>
            <h2 className={styles.heading}>{t('uploadImages')}</h2>
            <p className={styles.hint}>{t('placeIssueImagesHint')}</p>
            <EvidenceStrip evidence={report.evidence} />
            <h2 className={styles.heading}>{t('placeIssueDetails')}</h2>
            <AppTextArea
              className={styles.field}
              value={report.details}
              onChange={report.setDetails}
              hint={t('placeIssueDetailsHint')}
              maxLength={300}
              minLines={4}
              maxLines={8}
            />
          </>
        )}
      </div>
    </Page>
  );
});
