import { type ReactNode, useId } from 'react';
import { Pressable } from '../buttons/Pressable';
import { AppImage } from '../images/AppImage';
import { prefetchIcons, prefetchPictures } from '../images/assets';
import { Icon } from '../images/Icon';
import { AppSwitch } from '../inputs/AppSwitch';
import styles from './Row.module.css';

const arrow = 'assets/images/button_right_9.svg';
const tick = 'assets/images/icon_yes_20.svg';
const membersMark = 'assets/images/icon_mark_vip.svg';
prefetchIcons(arrow, tick);
prefetchPictures(membersMark);

/** Rows that belong together, on a page whose ground is `ground`. `apart`: another subject begins. */
export function RowCard({ children, apart = false }: { children: ReactNode; apart?: boolean }) {
  return (
    <section className={styles.card} data-apart={apart}>
      {children}
    </section>
  );
}

/** What the card below it is about. */
export const RowLabel = ({ children }: { children: ReactNode }) => (
  <h2 className={styles.label}>{children}</h2>
);

interface RowProps {
  title: string;
  /** A second line that explains. */
  note?: string;
  /** Marks what only members have. */
  isForMembers?: boolean;
  /** What holds now, at the end of the row. */
  value?: ReactNode;
  /** Leads somewhere or does something; without it the row only tells. */
  onClick?: () => void;
  /** For one of several choices. */
  checked?: boolean;
  /** Something ends with it. */
  isDestructive?: boolean;
  testId?: string;
}

/** One line of a page of settings. */
export function Row({ value, onClick, checked, isDestructive, testId, ...words }: RowProps) {
  const content = (
    <>
      <Words {...words} />
      {value !== undefined && <span className={styles.value}>{value}</span>}
      {checked && <Icon className={styles.tick} name={tick} width={16} />}
      {onClick && checked === undefined && <Icon className={styles.arrow} name={arrow} width={9} />}
    </>
  );
  if (!onClick)
    return (
      <div className={styles.row} data-testid={testId}>
        {content}
      </div>
    );
  const choice = checked !== undefined && { role: 'radio', 'aria-checked': checked };
  return (
    <Pressable
      className={styles.row}
      press="row"
      data-destructive={isDestructive}
      data-testid={testId}
      onClick={onClick}
      {...choice}
    >
      {content}
    </Pressable>
  );
}

interface SwitchRowProps extends Pick<RowProps, 'title' | 'note' | 'isForMembers'> {
  value: boolean | undefined;
  onChange: (value: boolean) => void;
}

/** A tap on its words turns it, too. */
export function SwitchRow({ value, onChange, ...words }: SwitchRowProps) {
  const id = useId();
  return (
    <label className={styles.row} htmlFor={id}>
      <Words {...words} />
      <AppSwitch id={id} label={words.title} value={value} onChange={onChange} />
    </label>
  );
}

function Words({ title, note, isForMembers }: Pick<RowProps, 'title' | 'note' | 'isForMembers'>) {
  return (
    <span className={styles.words}>
      <span className={styles.title}>
        {title}
        {isForMembers && <AppImage source="asset" path={membersMark} width={20} height={13} alt="VIP" />}
      </span>
      {note && <span className={styles.note}>{note}</span>}
    </span>
  );
}
