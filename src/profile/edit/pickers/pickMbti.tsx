/*
 * Lets the user put together a personality type from four two-sided switches in a bottom sheet.
 * The state is a single string such as "ESTJ", in which the position of a letter is the index of
 * its pair in `axes`. Each switch replaces one letter, and the button at the end turns the string
 * into the enum value that `pickMbti` resolves to.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { Mbti } from '@/api/schema/gen/user/v1/user_pb';
import { useClose } from '@/app/navigation/useLayer';
import { type TextKey, t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { Icon } from '@/ui_kit/images/Icon';
import { mbtiLabel } from '@/ui_kit/users/profileLabels';
import styles from './pickMbti.module.css';

type Side = readonly [letter: string, name: TextKey];

/** The personality type that is selected if the user hasn't chosen one yet. */
const DEFAULT_TYPE = 'ESTJ';

/** A personality type consists of one letter from each pair, in this order. */
const axes: readonly (readonly [Side, Side])[] = [
  [
    ['E', 'mbtiExtraversion'],
    ['I', 'mbtiIntroversion'],
  ],
  [
    ['S', 'mbtiSensing'],
    ['N', 'mbtiIntuition'],
  ],
  [
    ['T', 'mbtiThinking'],
    ['F', 'mbtiFeeling'],
  ],
  [
    ['J', 'mbtiJudging'],
    ['P', 'mbtiPerceiving'],
  ],
];

/** Resolves to one of the 16 personality types, or to undefined if the user cancels. */
export const pickMbti = (mbti: Mbti): Promise<Mbti | undefined> =>
  showRoundedBottomSheet<Mbti>(<MbtiSheet mbti={mbti} />, { radius: 15 });

interface AxisSwitchProps {
  sides: readonly [Side, Side];
  /** The letter of the selected side. */
  selected: string;
  onSelect: (letter: string) => void;
}

/**
 * Draws one pair as two radio buttons. It keeps no state: the selected letter comes from the
 * sheet, and a tap only reports the new one.
 */
const AxisSwitch = observer(function AxisSwitch({ sides, selected, onSelect }: AxisSwitchProps) {
  // Skips the first side and takes the letter of the second, for example "I" from E and I.
  // `data-second` tells the stylesheet which half is selected.
  const [, [secondLetter]] = sides;
  return (
    <div className={styles.axis} role="radiogroup" data-second={selected === secondLetter}>
      {sides.map(([letter, name]) => (
        <Pressable
          key={letter}
          className={styles.side}
          press="none"
          role="radio"
          aria-checked={selected === letter}
          onClick={() => onSelect(letter)}
        >
          <b>{letter}</b>
          {t(name)}
        </Pressable>
      ))}
    </div>
  );
});

const MbtiSheet = observer(function MbtiSheet({ mbti }: { mbti: Mbti }) {
  const close = useClose<Mbti>();
  // An empty label selects the default type. The button works from the start, so this type can be
  // confirmed without touching a switch.
  const [letters, setLetters] = useState(mbtiLabel(mbti) || DEFAULT_TYPE);
  // Replaces the letter at one position: axis 1 and "N" turn "ESTJ" into "E" + "N" + "TJ", so
  // "ENTJ". The order must match the member names of `Mbti`, since the button looks the value up
  // by this string. The type assertion there hides a mismatch, and an undefined result would look
  // like a cancelled picker.
  const choose = (axis: number, letter: string) =>
    setLetters(letters.slice(0, axis) + letter + letters.slice(axis + 1));
  return (
    <div className={styles.sheet} data-testid="picker">
      <header className={styles.header}>
        <Pressable className={styles.close} label={t('cancel')} onClick={() => close()}>
          <Icon name="assets/svgs/icon_close.svg" width={10} />
        </Pressable>
        <h2>MBTI</h2>
      </header>
      <p className={styles.hint}>{t('selectMbti')}</p>
      {axes.map((sides, axis) => (
        <AxisSwitch
          key={sides.join()}
          sides={sides}
          selected={letters[axis]!}
          onSelect={(letter) => choose(axis, letter)}
        />
      ))}
      <AppButton
        className={styles.done}
        width={224}
        height={44}
        radius={22}
        labelSize={14}
        onClick={() => close(Mbti[letters as keyof typeof Mbti])}
      >
        {t('iAmType', { x: letters })}
      </AppButton>
    </div>
  );
});
