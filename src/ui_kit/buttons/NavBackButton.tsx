/*
 * Renders a bare icon button that leaves the page. The `icon` choice also sets the accessible
 * name, so the X is announced with the cancel text.
 */
import { observer } from 'mobx-react-lite';
import { navigator } from '@/app/navigation/Navigator';
import { t } from '@/app/texts/texts';
import { Icon } from '../images/Icon';
import { Pressable } from './Pressable';

interface NavBackButtonProps {
  /** By default, a click goes back to the previous page. */
  onClick?: () => void;
  color?: string;
  /** An arrow or an X. */
  icon?: 'back' | 'close';
}

export const NavBackButton = observer(function NavBackButton(props: NavBackButtonProps) {
  // A given `onClick` replaces the navigation, so it has to leave the page itself if that is
  // wanted.
  const { onClick = () => navigator.back(), color = 'var(--text)', icon = 'back' } = props;
  const isClose = icon === 'close';
  const path = isClose ? 'assets/images/button_clear_44.svg' : 'assets/images/common_left.svg';
  return (
    <Pressable label={t(isClose ? 'cancel' : 'back')} onClick={onClick}>
      <Icon name={path} width={44} color={color} />
    </Pressable>
  );
});
