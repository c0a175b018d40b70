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
 * A panel that slides down from a page's top bar. The content isn't rendered until the panel opens for the
 * first time. Put the panel before the page's content, so that the Tab key goes from the top bar to the panel.
 */
export const DropdownPanel = observer(function DropdownPanel(props: DropdownPanelProps) {
  const { isOpen, onClose, height, children, testId } = props;
  const wasOpened = useRef(false);
  wasOpened.current ||= isOpen;
  useBackHandler(isOpen ? onClose : undefined);
  return (
    <div className={styles.overlay} data-open={isOpen} inert={!isOpen}>
      <div className={styles.backdrop} onClick={onClose} aria-hidden data-testid="panel_veil" />
      <section className={styles.panel} style={{ height: w(height) }} data-testid={testId}>
        {wasOpened.current && children}
      </section>
    </div>
  );
});

interface DropdownPanelRowProps {
  icon: string;
  text: string;
  /** Shown after the text. */
  mark?: ReactNode;
  /** A control at the end of the row, such as a switch. */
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
