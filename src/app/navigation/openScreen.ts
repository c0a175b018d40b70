import type { ComponentType } from 'react';
import { navigator } from './Navigator';

/**
 * Opens a screen without a route, such as the camera or the crop screen. Resolves with the screen's result.
 */
export const openScreen = <Options, Result>(
  load: () => Promise<{ default: ComponentType<{ options: Options }> }>,
  options: Options,
) => navigator.openLazy({ kind: 'page', props: { options } }, load) as Promise<Result | undefined>;
