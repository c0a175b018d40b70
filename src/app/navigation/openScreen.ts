import type { ComponentType } from 'react';
import { navigator } from './Navigator';

/**
 * Opens a screen that has no route because it only serves other pages, such as the album, the camera or the
 * crop screen. Resolves with the screen's result.
 */
export const openScreen = <Options, Result>(
  load: () => Promise<{ default: ComponentType<{ options: Options }> }>,
  options: Options,
) => navigator.openLazy({ kind: 'page', props: { options } }, load) as Promise<Result | undefined>;
