import { Layer, type PageController } from './Layer';

/** For tests: a controller as its page keeps it, from the first drawing until `end`. Another page lies over it from `cover` to `comeBack`. */
export function openController<C extends PageController>(create: (signal: AbortSignal) => C) {
  const page = new Layer({ kind: 'page' }, () => {});
  const controller = page.controller('', () => create(page.signal));
  let hide = page.mountView('');
  const cover = () => hide();
  const uncover = () => {
    cover();
    hide = page.mountView('');
  };
  return { controller, cover, uncover, end: () => page.finish(undefined) };
}
