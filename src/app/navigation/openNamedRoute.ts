import { navigator } from './Navigator';
import type { RouteArguments, RouteName, RouteResult } from './routeTable';

type Rest<Name extends RouteName> =
  Record<string, never> extends RouteArguments<Name>
    ? [args?: RouteArguments<Name>, options?: OpenOptions]
    : [args: RouteArguments<Name>, options?: OpenOptions];

interface OpenOptions {
  /** By default a route that is already the current one is not opened again, whatever its arguments. */
  skipIfCurrent?: boolean;
}

/** Opens a page like a function: its arguments in, its result out (nothing when it closes without one). */
export async function openNamedRoute<Name extends RouteName>(
  name: Name,
  ...[args, { skipIfCurrent = true } = {}]: Rest<Name>
): Promise<RouteResult<Name> | undefined> {
  if (skipIfCurrent && navigator.currentRouteName === name) return undefined;
  return (await navigator.openPage(name, args)) as RouteResult<Name> | undefined;
}

/** For pages that must also close the page that opened them. */
export function navigateBackTwice() {
  navigator.back();
  navigator.back();
}
