import { AppImage } from '../images/AppImage';
import { BlueDiscIcon } from '../images/BlueDiscIcon';

interface TickMarkProps {
  isOn: boolean;
  width: number;
  /** The image of the empty box. */
  empty?: string;
  className?: string;
}

/** The image of a checkbox, ticked or empty. */
export function TickMark({ isOn, empty = 'assets/images/checkbox_false.svg', ...look }: TickMarkProps) {
  if (isOn) return <BlueDiscIcon name="assets/images/checkbox_true.svg" {...look} />;
  return <AppImage source="asset" path={empty} {...look} />;
}
