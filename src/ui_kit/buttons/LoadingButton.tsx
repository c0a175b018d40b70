import { observer } from 'mobx-react-lite';
import { type MouseEvent, useEffect, useId } from 'react';
import { overlay } from '../feedback/overlay';
import styles from './LoadingButton.module.css';
import { Pressable, type PressableProps } from './Pressable';
import { Spinner } from './Spinner';

interface LoadingButtonProps extends PressableProps {
  /** Shows a spinner in the button. Unlike a `BlockingAction`, `busy` doesn't block the rest of the app. */
  busy?: boolean;
}

/** Shows a spinner while the `BlockingAction` that this button started is running. */
export const LoadingButton = observer(function LoadingButton(props: LoadingButtonProps) {
  const { busy = false, onClick, children, ...rest } = props;
  const id = useId();
  useEffect(() => () => overlay.loading.forgetButton(id), [id]);
  const isBusy = busy || overlay.isButtonBusy(id);
  const click = (event: MouseEvent<HTMLButtonElement>) =>
    overlay.loading.handleClick(id, () => onClick?.(event));
  return (
    <Pressable {...rest} aria-busy={isBusy} onClick={isBusy ? undefined : click}>
      <span className={styles.label}>{children}</span>
      {isBusy && <Spinner />}
    </Pressable>
  );
});
