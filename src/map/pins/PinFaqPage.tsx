/*
 * Shows the questions and answers about pins as a list of cards, built entirely from the text keys
 * in `questions`.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Page } from '@/ui_kit/layout/Page';
import styles from './PinFaqPage.module.css';

/** Each entry contains a question and the paragraphs of its answer. */
const questions = [
  ['pinFaqWhat', 'pinFaqWhatAnswer'],
  ['pinFaqHow', 'pinFaqHowAnswer'],
  ['pinFaqHowMany', 'pinFaqHowManyAnswer', 'pinFaqHowManyBonus'],
  ['pinFaqAdvice', 'pinFaqAdviceModes', 'pinFaqAdvicePrivacy'],
] as const;

/**
 * The first key of an entry becomes the heading and the rest become paragraphs, so the third entry
 * gives one heading and two paragraphs. Keys must not repeat, because React identifies the
 * elements by them.
 */
export const PinFaqPage = observer(function PinFaqPage() {
  return (
    <Page title={t('quonPin')} background="gray" testId="pin_faq">
      {questions.map(([question, ...answers]) => (
        <section key={question} className={styles.card}>
          <h2 className={styles.question}>{t(question)}</h2>
          {answers.map((answer) => (
            <p key={answer} className={styles.answer}>
              {t(answer)}
            </p>
          ))}
        </section>
      ))}
    </Page>
  );
});
