import { AppImage } from '../images/AppImage';
import { BlueDiscIcon } from '../images/BlueDiscIcon';

interface TickMarkProps {
  isOn: boolean;
  width: number;
  /** The image to show while `isOn` is false. */
  empty?: string;
  className?: string;
}

export function TickMark({ isOn, empty = 'assets/images/checkbox_false.svg', ...look }: TickMarkProps) {
  if (isOn) return <BlueDiscIcon name="assets/images/checkbox_true.svg" {...look} />;
  return <AppImage source="asset" path={empty} {...look} />;
}
