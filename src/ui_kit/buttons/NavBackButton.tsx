import { navigator } from '@/app/navigation/Navigator';
import { Icon } from '../images/Icon';
import { Pressable } from './Pressable';

export interface NavBackButtonProps {
  /** Instead of leaving the page. */
  onClick?: () => void;
  color?: string;
  /** A cross in place of the arrow. */
  closes?: boolean;
}

/** At the start of a page's bar. */
export function NavBackButton({ onClick, color = 'var(--text)', closes = false }: NavBackButtonProps) {
  const icon = closes ? 'assets/images/button_clear_44.png' : 'assets/images/common_left.png';
  return (
    <Pressable label={closes ? 'Close' : 'Back'} onClick={onClick ?? (() => navigator.back())}>
      <Icon name={icon} width={44} color={color} />
    </Pressable>
  );
}
