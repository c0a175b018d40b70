import { type ReactNode, useId } from 'react';
import { Pressable } from '../buttons/Pressable';
import { AppImage } from '../images/AppImage';
import { preloadIcons, preloadPictures } from '../images/assets';
import { Icon } from '../images/Icon';
import { AppSwitch } from '../inputs/AppSwitch';
import styles from './Row.module.css';

const arrowIcon = 'assets/images/button_right_9.svg';
const tickIcon = 'assets/images/icon_yes_20.svg';
const vipBadge = 'assets/images/icon_mark_vip.svg';
preloadIcons(arrowIcon, tickIcon);
preloadPictures(vipBadge);

interface RowCardProps {
  children: ReactNode;
  /** Separates the card from an unrelated one above it. */
  hasGapAbove?: boolean;
}

/** A card with a group of rows, for pages with a gray background. */
export function RowCard({ children, hasGapAbove = false }: RowCardProps) {
  return (
    <section className={styles.card} data-gap-above={hasGapAbove}>
      {children}
    </section>
  );
}

/** The title above a `RowCard`. */
export const RowLabel = ({ children }: { children: ReactNode }) => (
  <h2 className={styles.label}>{children}</h2>
);

interface RowProps {
  title: string;
  /** An explanation below the title. */
  note?: string;
  /** Shows a VIP badge. */
  isForMembers?: boolean;
  /** The current value, shown at the end of the row. */
  value?: ReactNode;
  onClick?: () => void;
  /** Makes the row a radio button. */
  checked?: boolean;
  /** Shows the row's text in red, for an action such as logging out. */
  isDestructive?: boolean;
  testId?: string;
}

/** A row on a settings page. */
export function Row({ value, onClick, checked, isDestructive, testId, ...texts }: RowProps) {
  const isRadioButton = checked !== undefined;
  const content = (
    <>
      <RowTexts {...texts} />
      {value !== undefined && <span className={styles.value}>{value}</span>}
      {checked && <Icon className={styles.tick} name={tickIcon} width={16} />}
      {onClick && !isRadioButton && <Icon className={styles.arrow} name={arrowIcon} width={9} />}
    </>
  );
  if (!onClick)
    return (
      <div className={styles.row} data-testid={testId}>
        {content}
      </div>
    );
  return (
    <Pressable
      className={styles.row}
      press="row"
      role={isRadioButton ? 'radio' : undefined}
      aria-checked={checked}
      data-destructive={isDestructive}
      data-testid={testId}
      onClick={onClick}
    >
      {content}
    </Pressable>
  );
}

interface SwitchRowProps extends Pick<RowProps, 'title' | 'note' | 'isForMembers'> {
  value: boolean | undefined;
  onChange: (value: boolean) => void;
}

/** A setting with a switch. A tap anywhere on the row toggles it. */
export function SwitchRow({ value, onChange, ...texts }: SwitchRowProps) {
  const id = useId();
  return (
    <label className={styles.row} htmlFor={id}>
      <RowTexts {...texts} />
      <AppSwitch id={id} label={texts.title} value={value} onChange={onChange} />
    </label>
  );
}

function RowTexts({ title, note, isForMembers }: Pick<RowProps, 'title' | 'note' | 'isForMembers'>) {
  return (
    <span className={styles.texts}>
      <span className={styles.title}>
        {title}
        {isForMembers && <AppImage source="asset" path={vipBadge} width={20} height={13} alt="VIP" />}
      </span>
      {note && <span className={styles.note}>{note}</span>}
    </span>
  );
}
