/*
 * Shows one of three views for a report on a post, a comment or a user: the list of reasons, the
 * form or the thanks. No navigation takes place between them. `ReportPage` picks the view from
 * `reason` and `isSubmitted` in the controller, so choosing a reason opens the form, clearing it
 * leads back to the list, and a successful submission brings up the thanks. All views share one
 * controller, which therefore keeps the input when the view changes.
 */
import { observer } from 'mobx-react-lite';
import type { PageProps } from '@/app/navigation/routeTable';
import { useBackHandler, useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { useConfirmDiscard } from '@/ui_kit/dialogs/confirmDiscard';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { AppSwitch } from '@/ui_kit/inputs/AppSwitch';
import { AppTextArea } from '@/ui_kit/inputs/AppTextArea';
import { Page } from '@/ui_kit/layout/Page';
import { EvidenceStrip } from './EvidenceStrip';
import { ReportController, type ReportSubject } from './ReportController';
import styles from './ReportPage.module.css';
import { type Reason, reasonsOf } from './reasons';

/**
 * The three exported pages only turn the parameters of their route into a subject. They can refer
 * to `ReportPage` before its definition because they use it only when they are rendered.
 */
export const PostReportPage = ({ postId }: PageProps<'/community_post_report'>) => (
  <ReportPage subject={{ kind: 'post', id: postId }} />
);

export const CommentReportPage = ({ commentId }: PageProps<'/community_comment_report'>) => (
  <ReportPage subject={{ kind: 'comment', id: commentId }} />
);

/**
 * `isBlocked` comes from the route. If it is true, the form doesn't offer to block the user again.
 */
export const UserReportPage = ({ userId, isBlocked }: PageProps<'/user_user_report'>) => (
  <ReportPage subject={{ kind: 'user', id: userId, isBlocked }} />
);

const ReportPage = observer(function ReportPage({ subject }: { subject: ReportSubject }) {
  const report = usePageController((services) => new ReportController(services, subject));
  // Becomes false once the report is submitted, so leaving the thanks doesn't count as discarding
  // input.
  useConfirmDiscard(report.hasUnsentInput);
  // Has to be checked before the reason, which stays set after the submission. Otherwise the form
  // would remain on the screen.
  if (report.isSubmitted) return <Thanks report={report} />;
  return report.reason ? <Form report={report} reason={report.reason} /> : <Reasons report={report} />;
});

interface ReportProps {
  report: ReportController;
}

/**
 * The titles serve as keys, which works because no title occurs twice in the list for one kind.
 */
const Reasons = observer(function Reasons({ report }: ReportProps) {
  return (
    <Page start={<NavBackButton icon="close" />} testId="report_reasons">
      <h1 className={styles.question}>{t('reportSelectReason')}</h1>
      {reasonsOf(report.subject.kind).map((reason) => (
        <Pressable
          key={reason.title}
          press="row"
          className={styles.reason}
          onClick={() => report.chooseReason(reason)}
        >
          {t(reason.title)}
          <Icon name="assets/images/button_right_10.svg" width={13} color="var(--placeholder)" />
        </Pressable>
      ))}
    </Page>
  );
});

/**
 * Gets the reason as a prop of its own, because `report.reason` may be undefined by its type. Text
 * and pictures belong to the controller, so they are still there if the user goes back and chooses
 * another reason.
 */
const Form = observer(function Form({ report, reason }: ReportProps & { reason: Reason }) {
  const { evidence, description, isSending } = report;
  const { title, hint, needsEvidence } = reason;
  const returnToReasons = () => report.chooseReason(undefined);
  const stayOpen = () => {};
  // Going back leads from the form to the list of reasons rather than out of the page. While the
  // report is being sent, the empty handler keeps the form in place, so that the user sees whether
  // it has succeeded.
  useBackHandler(isSending ? stayOpen : returnToReasons);
  return (
    <Page
      testId="report_form"
      bottom={
        <footer className={styles.footer}>
          <GradientActionButton busy={isSending} onClick={report.submit}>
            {t('submit')}
          </GradientActionButton>
        </footer>
      }
    >
      <div className={styles.form}>
        <header className={styles.head}>
          <h1>{t(title)}</h1>
          <p>{t(hint)}</p>
        </header>
        <AppTextArea
          className={styles.field}
          value={description}
          onChange={report.setDescription}
          hint={t('reportDescribe')}
          maxLength={200}
          minLines={6}
          maxLines={6}
        />
        {report.acceptsEvidence && (
          <>
            <h2 className={styles.heading}>{t('reportEvidenceCount', { x: evidence.pictures.length })}</h2>
            {needsEvidence && <p className={styles.needed}>{t('reportEvidenceNeeded')}</p>}
            <EvidenceStrip evidence={evidence} />
          </>
        )}
        {report.canBlock && (
          <div className={styles.block}>
            {t('alsoBlockHim')}
            <AppSwitch
              label={t('alsoBlockHim')}
              value={report.shouldBlock}
              onChange={report.setShouldBlock}
            />
          </div>
        )}
      </div>
    </Page>
  );
});

const Thanks = observer(function Thanks({ report }: ReportProps) {
  const close = useClose<{ isBlocked: boolean }>();
  // Evaluated when the user leaves, not when the view is rendered: the blocking runs on after the
  // submission, and its outcome may change in the meantime.
  const leave = () => close({ isBlocked: report.hasBlocked });
  // The back action and the button both use `leave`, so the page that opened the report gets the
  // result either way.
  useBackHandler(leave);
  return (
    <Page bar={false} testId="report_done">
      <div className={styles.done}>
        <AppImage source="asset" path="assets/images/submit_done_85.svg" width={85} />
        <h1>{t('submitted')}</h1>
        <p>{t('reportUnderReview')}</p>
        <AppButton width={175} height={36} radius={21} labelSize={14} onClick={leave}>
          {t('back')}
        </AppButton>
      </div>
    </Page>
  );
});
