import { Layer, type PageController } from './Layer';

/**
 * For tests: opens a page with this controller but without a view. `cover` and `uncover` open and close
 * another page above it, and `end` closes the page.
 */
export function openController<C extends PageController>(create: (signal: AbortSignal) => C) {
  const page = new Layer({ kind: 'page' }, () => {});
  const controller = page.controller('', () => create(page.signal));
  let hide = page.mountView('');
  const cover = () => hide();
  const uncover = () => {
    cover();
    hide = page.mountView('');
  };
  return { controller, cover, uncover, end: () => page.close(undefined) };
}
