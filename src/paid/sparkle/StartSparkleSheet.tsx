/*
 * Shows one card for each entry of a fixed table of durations and prices. A card's button runs
 * `startSparkle`, which handles the payment and explains failures to the user. Only if that
 * resolves to `true` does the card notify the sheet, which then closes with `true`, and
 * `offerSparkle` goes on to the confirmation dialog.
 */
import { observer } from 'mobx-react-lite';
import { CallDuration } from '@/api/schema/gen/sns/v1/sns_pb';
import { useClose } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { type TextKey, t } from '@/app/texts/texts';
import { LoadingButton } from '@/ui_kit/buttons/LoadingButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import styles from './StartSparkleSheet.module.css';
import { startSparkle } from './startSparkle';

interface SparkleOption {
  duration: CallDuration;
  /**
   * `count` and `unit` are only for display, while `duration` is what gets bought. They must
   * agree: `HalfHour` goes with 30 and 'minutes'.
   */
  count: number;
  unit: TextKey;
  /**
   * The price in Sparks, the app's currency. The sheet only displays this price, and the server determines
   * what the user pays.
   */
  price: number;
  isHighlighted?: boolean;
}

/**
 * Each duration may occur only once, because it is also the React key of its card.
 */
const options: SparkleOption[] = [
  { duration: CallDuration.HalfHour, count: 30, unit: 'minutes', price: 2 },
  { duration: CallDuration.TwoHours, count: 2, unit: 'hours', price: 6 },
  { duration: CallDuration.TwentyFourHours, count: 24, unit: 'hours', price: 18, isHighlighted: true },
];

/**
 * Lets the user buy a Sparkle, which is a paid promotion of their profile. Closes with the result `true` once
 * the Sparkle has started.
 */
export const StartSparkleSheet = observer(function StartSparkleSheet() {
  // The cancel button closes without a value, which `offerSparkle` treats as a refusal, so no
  // confirmation follows.
  const close = useClose<boolean>();
  return (
    <div className={styles.sheet} data-testid="start_sparkle">
      <section className={styles.card}>
        <AppImage
          className={styles.horn}
          source="asset"
          path="assets/images/call_pay_top.svg"
          width={128}
          height={88}
        />
        <header className={styles.words}>
          <h2>{t('sparkleStart')}</h2>
          <p>{t('sparkleStartHint')}</p>
        </header>
        <div className={styles.options}>
          {options.map((option) => (
            <SparkleOptionCard key={option.duration} option={option} onStarted={() => close(true)} />
          ))}
        </div>
      </section>
      <Pressable className={styles.close} label={t('cancel')} onClick={() => close()}>
        <AppImage source="asset" path="assets/images/call_pay_close_39.svg" width={39} height={39} />
      </Pressable>
    </div>
  );
});

interface SparkleOptionCardProps {
  option: SparkleOption;
  onStarted: () => void;
}

const SparkleOptionCard = observer(function SparkleOptionCard(props: SparkleOptionCardProps) {
  const { option, onStarted } = props;
  const { duration, count, unit, price, isHighlighted } = option;
  const services = useServices();
  // Used twice: as visible text and in the button's label. The visible word on the button is the
  // same on every card, so the label adds the duration and the price.
  const cost = t('sparkleCost', { x: price });
  // After a `false`, the sheet stays open, and the user can try again or choose another duration.
  const start = async () => {
    if (await startSparkle(services, duration)) onStarted();
  };
  return (
    <div className={styles.option}>
      {isHighlighted && <em>{t('sparkleHighlight')}</em>}
      <p>
        <b>{count}</b>
        {t(unit)}
      </p>
      <small>{cost}</small>
      <LoadingButton
        className={styles.start}
        label={`${t('sparkle')} ${count} ${t(unit)} ${cost}`}
        onClick={start}
      >
        {t('sparkle')}
      </LoadingButton>
    </div>
  );
});
