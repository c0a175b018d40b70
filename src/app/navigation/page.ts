import type { ComponentType } from 'react';
import { type RouteName, routeDefaults, routesWithoutSlide } from './routeTable';

// biome-ignore lint/suspicious/noExplicitAny: the props are checked by the functions that open a page
export type LoadView = () => Promise<{ default: ComponentType<any> }>;

export interface PageDefinition<Name extends RouteName = RouteName> {
  name: Name;
  load: LoadView;
  defaults?: Record<string, unknown>;
  animated?: boolean;
}

/** Defines the page of a route. The page's code loads when the page is first opened. */
export function page<Name extends RouteName>(name: Name, load: LoadView): PageDefinition<Name> {
  const defaults: Partial<Record<RouteName, Record<string, unknown>>> = routeDefaults;
  return { name, load, defaults: defaults[name], animated: !routesWithoutSlide.includes(name) };
}
