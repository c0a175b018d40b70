import { observer } from 'mobx-react-lite';
import { type ReactNode, useRef } from 'react';
import { useBackHandler } from '@/app/navigation/useLayer';
import { Pressable } from '../buttons/Pressable';
import { AppImage } from '../images/AppImage';
import { w } from '../layout/units';
import styles from './DropdownPanel.module.css';

interface DropdownPanelProps {
  isOpen: boolean;
  onClose: () => void;
  height: number;
  children: ReactNode;
  testId: string;
}

/**
 * A few settings of a page: they drop down from its title bar over the content, which waits behind a veil. They are
 * drawn from the first time on: until then nobody needs to know how they stand.
 */
export const DropdownPanel = observer(function DropdownPanel(props: DropdownPanelProps) {
  const { isOpen, onClose, height, children, testId } = props;
  const wasOpened = useRef(false);
  wasOpened.current ||= isOpen;
  useBackHandler(isOpen ? onClose : undefined);
  return (
    <div className={styles.over} data-open={isOpen} inert={!isOpen}>
      <div className={styles.veil} onClick={onClose} aria-hidden data-testid="panel_veil" />
      <section className={styles.panel} style={{ height: w(height) }} data-testid={testId}>
        {wasOpened.current && children}
      </section>
    </div>
  );
});

interface DropdownPanelRowProps {
  icon: string;
  text: string;
  /** Behind the text. */
  mark?: ReactNode;
  /** At the end: a switch, an arrow. */
  children: ReactNode;
  onClick?: () => void;
}

export function DropdownPanelRow({ icon, text, mark, children, onClick }: DropdownPanelRowProps) {
  const content = (
    <>
      <AppImage source="asset" path={`assets/images/${icon}.svg`} width={40} />
      <span className={styles.text}>
        {text}
        {mark}
      </span>
      {children}
    </>
  );
  if (!onClick) return <div className={styles.row}>{content}</div>;
  return (
    <Pressable className={styles.row} press="row" onClick={onClick}>
      {content}
    </Pressable>
  );
}
