/*
 * Renders one of two fixed lists of icons with translated texts.
 */
import { type TextKey, t } from '@/app/texts/texts';
import { AppImage } from '@/ui_kit/images/AppImage';
import styles from './FaceTips.module.css';

/**
 * Each key is part of an icon's file name, so `sun` loads `verify_sun_25.svg`; renaming a key
 * breaks its picture. The order here is the order on the screen.
 */
const tips = { phone: 'faceTipLookStraight', sun: 'faceTipLight', face: 'faceTipUncovered' } as const;
const perks = { show: 'facePerkExposure', icon: 'facePerkBadge', good: 'facePerkMore' } as const;
/**
 * The declared type keeps the values typed as `TextKey` when `Object.entries` lists them.
 */
const items: Record<'tips' | 'perks', Record<string, TextKey>> = { tips, perks };

/** Shows either tips for the verification or the benefits of a verified face. */
export function FaceTips({ show }: { show: keyof typeof items }) {
  return (
    <ul className={styles.tips}>
      {Object.entries(items[show]).map(([icon, text]) => (
        <li key={icon}>
          <AppImage source="asset" path={`assets/images/verify_${icon}_25.svg`} width={50} height={50} />
          {t(text)}
        </li>
      ))}
    </ul>
  );
}
