/*
 * Shows the page that turns teen mode on or off, with one view for each stage of the controller.
 * The views keep no state of their own: they read the controller's observable fields and hand
 * input back to it, and a change of its step swaps the view. Entering a new PIN and entering the
 * existing one share a view that differs only in its texts and the link for a forgotten PIN.
 */
import { observer } from 'mobx-react-lite';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppTextField } from '@/ui_kit/inputs/AppTextField';
import { Page } from '@/ui_kit/layout/Page';
import { PinInput } from './PinInput';
import { TeenModeController } from './TeenModeController';
import styles from './TeenModePage.module.css';

interface StepProps {
  teenMode: TeenModeController;
}

export default observer(function TeenModePage() {
  const teenMode = usePageController((services) => new TeenModeController(services));
  const { step } = teenMode;
  if (step === 'explanation') return <Explanation teenMode={teenMode} />;
  // The title names turning teen mode off, so it is left out while a new PIN is being chosen.
  return (
    <Page title={step === 'newPin' ? undefined : t('teenModeTurnOff')} testId="setting_young">
      {step === 'accountPassword' ? <AccountPassword teenMode={teenMode} /> : <Pin teenMode={teenMode} />}
    </Page>
  );
});

const Explanation = observer(function Explanation({ teenMode }: StepProps) {
  // The button only moves on to the PIN entry. Nothing is stored until a complete PIN is
  // submitted.
  const next = (
    <footer className={styles.bottom}>
      <AppButton width={295} height={36} radius={18} labelSize={14} onClick={() => teenMode.show('newPin')}>
        {t('teenModeTurnOn')}
      </AppButton>
    </footer>
  );
  return (
    <Page title={t('teenModeIsOff')} testId="setting_young" bottom={next}>
      <ol className={styles.points}>
        {[t('teenModeLimits'), t('teenModeOwnPassword')].map((text, index) => (
          <li key={text} className={styles.point}>
            <span className={styles.number}>{index + 1}</span>
            {text}
          </li>
        ))}
      </ol>
    </Page>
  );
});

const Pin = observer(function Pin({ teenMode }: StepProps) {
  // The methods can be taken off the controller because it is made observable with autoBind.
  // Without that, they would lose `this` when called as handlers. Submitting an incomplete PIN
  // does nothing, so the button needs no disabled state.
  const { step, pin, isComplete, setPin, submit } = teenMode;
  const isNew = step === 'newPin';
  return (
    <section className={styles.form}>
      <h1 className={styles.question}>{t(isNew ? 'setPassword' : 'teenModeEnterPassword')}</h1>
      <PinInput value={pin} onChange={setPin} onSubmit={submit} />
      <Pressable className={styles.submit} data-ready={isComplete} keepsFocus onClick={submit}>
        {t(isNew ? 'teenModeTurnOn' : 'teenModeTurnOff')}
      </Pressable>
      {!isNew && (
        <Pressable className={styles.forgotten} onClick={teenMode.recoverPin}>
          {t('teenModeForgotPassword')}
        </Pressable>
      )}
    </section>
  );
});

const AccountPassword = observer(function AccountPassword({ teenMode }: StepProps) {
  // The button can also be pressed while the password is too short: disableByPassword then marks
  // the field as invalid and sends no request.
  const { password, disableByPassword } = teenMode;
  return (
    <section className={styles.form}>
      <h1 className={styles.question}>{t('teenModeForgotPassword')}</h1>
      <p className={styles.hint}>{t('teenModeForgotPasswordHint')}</p>
      <AppTextField
        className={styles.password}
        value={password.text}
        onChange={(text) => password.setText(text)}
        hint={t('enterPassword')}
        isInvalid={password.isInvalid}
        content="hiddenPassword"
        action="go"
        onSubmit={disableByPassword}
        autoFocus
      />
      <Pressable
        className={styles.submit}
        data-ready={password.isLongEnough}
        keepsFocus
        onClick={disableByPassword}
      >
        {t('teenModeTurnOff')}
      </Pressable>
    </section>
  );
});
