import { AppButton } from '../buttons/AppButton';
import styles from './gallery.module.css';

/** Renders a button for each action. The keys of `actions` are the labels. */
export function Buttons({ actions }: { actions: Record<string, () => unknown> }) {
  return (
    <div className={styles.two}>
      {Object.entries(actions).map(([name, act]) => (
        <AppButton key={name} kind="secondary" height={38} radius={19} labelSize={13} onClick={act}>
          {name}
        </AppButton>
      ))}
    </div>
  );
}
