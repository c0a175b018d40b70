/*
 * Renders the translated label as a tag, or nothing if `label` is undefined.
 */
import { observer } from 'mobx-react-lite';
import { type TextKey, t } from '@/app/texts/texts';
import styles from './CategoryTag.module.css';

export const CategoryTag = observer(function CategoryTag({ label }: { label: TextKey | undefined }) {
  return label && <span className={styles.tag}>{t(label)}</span>;
});
