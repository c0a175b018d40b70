/*
 * Walks the user through leaving for good: first a reason, then a notice of what will be lost,
 * then a last warning in a bottom sheet. Both steps share one DeleteAccountController, whose
 * observable fields decide which step is rendered and when its button is enabled. Moving on from
 * the reasons starts the controller's countdown, and the request button stays disabled until that
 * reaches zero. Only the answer "delete" from the bottom sheet starts the actual deletion, which
 * has its own ban check and confirmation.
 */
import { observer } from 'mobx-react-lite';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { AppTextArea } from '@/ui_kit/inputs/AppTextArea';
import { TickMark } from '@/ui_kit/inputs/TickMark';
import { Page } from '@/ui_kit/layout/Page';
import { parseNumberedPoints } from '@/ui_kit/text/parseNumberedPoints';
import { DeleteAccountController, leaveReasons } from './DeleteAccountController';
import styles from './DeleteAccountPage.module.css';

export default observer(function DeleteAccountPage() {
  const close = useClose();
  // The page's own close function becomes the controller's `leave`, so the controller can close
  // the page after it has told a banned user why deletion is refused.
  const deletion = usePageController((services) => new DeleteAccountController(services, close));
  // The controller never sets `showsNotice` back to false, so there is no way back from the notice
  // to the reasons.
  return deletion.showsNotice ? <Notice deletion={deletion} /> : <Reasons deletion={deletion} />;
});

interface StepProps {
  deletion: DeleteAccountController;
}

const Reasons = observer(function Reasons({ deletion }: StepProps) {
  const { reason, otherReason } = deletion;
  // `showNotice` is passed without a wrapper, which works because the controller binds its
  // methods. It also checks for a reason itself, so the disabled state isn't the only guard.
  const next = (
    <footer className={styles.bottom}>
      <Pressable className={styles.request} disabled={!reason} onClick={deletion.showNotice}>
        {t('next')}
      </Pressable>
    </footer>
  );
  return (
    <Page testId="setting_delete" bottom={next}>
      <h1 className={styles.question}>{t('leaveReasonQuestion')}</h1>
      {leaveReasons.map((option) => (
        <Pressable
          key={option}
          className={styles.reason}
          press="row"
          role="radio"
          aria-checked={option === reason}
          onClick={() => deletion.choose(option)}
        >
          {t(option)}
          <TickMark isOn={option === reason} width={16} />
        </Pressable>
      ))}
      {reason === 'leaveReasonOther' && (
        <AppTextArea
          className={styles.more}
          value={otherReason}
          onChange={deletion.setOtherReason}
          hint={t('leaveReasonMore')}
          maxLength={300}
          minLines={5}
          maxLines={5}
          action="done"
        />
      )}
    </Page>
  );
});

const Notice = observer(function Notice({ deletion }: StepProps) {
  // The rules are one translated text that is split here. The number of each point is also its
  // React key, so a translation must not use a number twice.
  const { intro, points } = parseNumberedPoints(t('deleteAccountRules'));
  return (
    <Page
      title={t('deleteAccountInfo')}
      testId="setting_delete_notice"
      bottom={<RequestButton deletion={deletion} />}
    >
      <section className={styles.notice}>
        <h2 className={styles.warning}>{intro}</h2>
        <ol>
          {points.map(({ number, text }) => (
            <li key={number} className={styles.point}>
              <span className={styles.number}>{number}</span>
              {text}
            </li>
          ))}
        </ol>
      </section>
    </Page>
  );
});

/** This is a separate component, so that the countdown doesn't re-render the whole page. */
const RequestButton = observer(function RequestButton({ deletion }: StepProps) {
  // The timer ticks every 250 ms, but the value is rounded up to whole seconds, and MobX only
  // notifies on a change. So the label is rendered about once a second.
  const { secondsLeft } = deletion;
  const confirmDeletion = async () => {
    // Resolves with the value that LastWarning passes to its `close`. If the sheet is dismissed
    // without a choice, neither branch below runs and the user stays on the notice.
    const choice = await showRoundedBottomSheet<LastChoice>(<LastWarning />);
    if (choice === 'delete') await deletion.delete();
    if (choice === 'keep') deletion.leave();
  };
  return (
    <footer className={styles.bottom}>
      <Pressable className={styles.request} disabled={secondsLeft > 0} onClick={confirmDeletion}>
        {t('deleteAccountRequest') + (secondsLeft > 0 ? `（${secondsLeft}s）` : '')}
      </Pressable>
    </footer>
  );
});

type LastChoice = 'delete' | 'keep';

const LastWarning = observer(function LastWarning() {
  // The type argument has to match the one given to `showRoundedBottomSheet` above, because this
  // value becomes the result there.
  const close = useClose<LastChoice>();
  const size = { width: 315, height: 36, radius: 18, labelSize: 14 };
  return (
    <section className={styles.last} data-testid="delete_last_warning">
      <p>{t('deleteAccountFinalWarning')}</p>
      <AppButton {...size} background="var(--accent)" onClick={() => close('delete')}>
        {t('deleteAccountConfirm')}
      </AppButton>
      <AppButton
        {...size}
        background="var(--background)"
        labelColor="var(--text)"
        onClick={() => close('keep')}
      >
        {t('deleteAccountReconsider')}
      </AppButton>
    </section>
  );
});
