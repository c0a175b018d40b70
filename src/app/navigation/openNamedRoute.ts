import { navigator, type PageOptions } from './Navigator';
import type { RouteArguments, RouteName, RouteResult } from './routeTable';

type Rest<Name extends RouteName> =
  Record<string, never> extends RouteArguments<Name>
    ? [args?: RouteArguments<Name>, options?: PageOptions]
    : [args: RouteArguments<Name>, options?: PageOptions];

/** Opens a page and resolves with its result, or with undefined if the user leaves the page without one. */
export async function openNamedRoute<Name extends RouteName>(
  name: Name,
  ...[args, options]: Rest<Name>
): Promise<RouteResult<Name> | undefined> {
  if (!navigator.pages.has(name)) {
    navigator.showOpenFailure('notFound');
    return undefined;
  }
  return (await navigator.openPage(name, args, options)) as RouteResult<Name> | undefined;
}
