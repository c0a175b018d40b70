import { observer } from 'mobx-react-lite';
import { type MouseEvent, useEffect, useId } from 'react';
import { overlay } from '../feedback/overlay';
import styles from './LoadingButton.module.css';
import { Pressable, type PressableProps } from './Pressable';
import { Spinner } from './Spinner';

interface LoadingButtonProps extends PressableProps {
  /** Work that the app doesn't wait for goes on. */
  busy?: boolean;
}

/** While the app waits for what a tap on it began, a ring stands in place of its label. Its size stays. */
export const LoadingButton = observer(function LoadingButton(props: LoadingButtonProps) {
  const { busy = false, onClick, children, ...rest } = props;
  const id = useId();
  useEffect(() => () => overlay.leave(id), [id]);
  const isBusy = busy || overlay.busyButton === id;
  const begin = (event: MouseEvent<HTMLButtonElement>) => overlay.beginAt(id, () => onClick?.(event));
  return (
    <Pressable {...rest} aria-busy={isBusy} onClick={isBusy ? undefined : begin}>
      <span className={styles.label}>{children}</span>
      {isBusy && <Spinner />}
    </Pressable>
  );
});
