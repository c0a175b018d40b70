import { Layer, type PageController } from './Layer';

/** For tests: a controller as its page keeps it, from the first drawing until `end`. With `comeBack` another page lay over it meanwhile. */
export function openController<C extends PageController>(create: () => C) {
  const page = new Layer({ kind: 'page' }, () => {});
  const controller = page.controller('', create);
  let cover = page.show('');
  const comeBack = () => {
    cover();
    cover = page.show('');
  };
  return { controller, comeBack, end: () => page.finish(undefined) };
}
