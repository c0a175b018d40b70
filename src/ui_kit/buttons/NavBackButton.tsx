import { observer } from 'mobx-react-lite';
import { navigator } from '@/app/navigation/Navigator';
import { t } from '@/app/texts/texts';
import { Icon } from '../images/Icon';
import { Pressable } from './Pressable';

interface NavBackButtonProps {
  /** By default, a click goes back to the previous page. */
  onClick?: () => void;
  color?: string;
  /** Shows an X instead of the back arrow. */
  closes?: boolean;
}

export const NavBackButton = observer(function NavBackButton(props: NavBackButtonProps) {
  const { onClick = () => navigator.back(), color = 'var(--text)', closes = false } = props;
  const icon = closes ? 'assets/images/button_clear_44.svg' : 'assets/images/common_left.svg';
  return (
    <Pressable label={t(closes ? 'cancel' : 'back')} onClick={onClick}>
      <Icon name={icon} width={44} color={color} />
    </Pressable>
  );
});
