/**
 * Every named route of the app with the arguments it takes and the value it returns. Callers need nothing else:
 * the pages themselves are registered by the subsystems that own them.
 */
export interface RouteTable {
  '/': Route;
  '/other_splash': Route;
  '/other_common_website': Route<{ url?: string; title?: string }>;
}

export interface Route<Arguments = Record<string, never>, Result = void> {
  arguments: Arguments;
  result: Result;
}

export type RouteName = keyof RouteTable;
export type RouteArguments<Name extends RouteName> = RouteTable[Name]['arguments'];
export type RouteResult<Name extends RouteName> = RouteTable[Name]['result'];
