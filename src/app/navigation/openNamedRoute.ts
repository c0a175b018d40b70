import { navigator } from './Navigator';
import type { RouteArguments, RouteName, RouteResult } from './routeTable';

type Rest<Name extends RouteName> =
  Record<string, never> extends RouteArguments<Name>
    ? [args?: RouteArguments<Name>, options?: OpenOptions]
    : [args: RouteArguments<Name>, options?: OpenOptions];

interface OpenOptions {
  /** By default a route that is already the current one is not opened again, whatever its arguments. */
  skipIfCurrent?: boolean;
  /** A page of the same route makes way: the new one shows another post or person. */
  replaceCurrent?: boolean;
}

/** Opens a page like a function: its arguments in, its result out (nothing when it closes without one). */
export async function openNamedRoute<Name extends RouteName>(
  name: Name,
  ...[args, { skipIfCurrent = true, replaceCurrent = false } = {}]: Rest<Name>
): Promise<RouteResult<Name> | undefined> {
  if (!navigator.knows(name)) {
    navigator.tellUnopened('unknown');
    return undefined;
  }
  if (navigator.currentRouteName === name) {
    if (replaceCurrent) navigator.closePage();
    else if (skipIfCurrent) return undefined;
  }
  try {
    return (await navigator.openPage(name, args)) as RouteResult<Name> | undefined;
  } catch (error) {
    navigator.tellUnopened('unloaded');
    throw error;
  }
}
