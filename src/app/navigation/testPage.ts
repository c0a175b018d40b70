import { Layer, type PageController } from './Layer';

/** For tests: a controller as its page keeps it, from the first drawing until `end`. Another page lies over it from `cover` to `comeBack`. */
export function openController<C extends PageController>(create: (signal: AbortSignal) => C) {
  const page = new Layer({ kind: 'page' }, () => {});
  const controller = page.controller('', () => create(page.signal));
  let hide = page.show('');
  const cover = () => hide();
  const comeBack = () => {
    cover();
    hide = page.show('');
  };
  return { controller, cover, comeBack, end: () => page.finish(undefined) };
}
