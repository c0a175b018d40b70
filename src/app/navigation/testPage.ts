import { Layer, type PageController } from './Layer';

/** For tests: a controller as its page keeps it, from the first drawing until `end`. */
export function openController<C extends PageController>(create: () => C) {
  const page = new Layer({ kind: 'page' }, () => {});
  const controller = page.controller('', create);
  page.show('');
  return { controller, end: () => page.finish(undefined) };
}
