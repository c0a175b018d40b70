import type { ComponentType } from 'react';
import { navigator } from './Navigator';

/** Opens a screen that has no route, because it serves others: album, camera, crop. Answers with its result. */
export const openScreen = <Options, Result>(
  load: () => Promise<{ default: ComponentType<{ options: Options }> }>,
  options: Options,
) => navigator.openLazy({ kind: 'page', props: { options } }, load) as Promise<Result | undefined>;
