/*
 * Draws a tick through `BlueDiscIcon` when on and the `empty` image when off, passing the same
 * width and class to either.
 */
import { AppImage } from '../images/AppImage';
import { preloadIcons } from '../images/assets';
import { BlueDiscIcon } from '../images/BlueDiscIcon';

const tick = 'assets/images/checkbox_true.svg';
// Runs once on import, before a `TickMark` renders.
preloadIcons(tick);

interface TickMarkProps {
  isOn: boolean;
  width: number;
  /** The image to show while `isOn` is false. */
  empty?: string;
  className?: string;
}

export function TickMark({ isOn, empty = 'assets/images/checkbox_false.svg', ...look }: TickMarkProps) {
  if (isOn) return <BlueDiscIcon name={tick} {...look} />;
  return <AppImage source="asset" path={empty} {...look} />;
}
