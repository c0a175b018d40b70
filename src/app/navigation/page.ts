import type { ComponentType } from 'react';
import type { RouteArguments, RouteName } from './routeTable';

export interface PageDefinition {
  name: RouteName;
  load: () => Promise<{ default: ComponentType<Record<string, unknown>> }>;
  defaults?: Record<string, unknown>;
  animated?: boolean;
}

interface PageOptions<Name extends RouteName> {
  /** What the page gets for arguments that the caller leaves out. */
  defaults?: Partial<RouteArguments<Name>>;
  /** Pages slide in unless this is false. */
  animated?: boolean;
}

/** Registers a page under its route's name; its code loads when it is first opened. */
export function page<Name extends RouteName>(
  name: Name,
  // biome-ignore lint/suspicious/noExplicitAny: the route table types the arguments where the page is opened
  load: () => Promise<{ default: ComponentType<any> }>,
  options: PageOptions<Name> = {},
): PageDefinition {
  return { name, load, ...options };
}
