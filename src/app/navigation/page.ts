import type { ComponentType } from 'react';
import { type RouteName, routeDefaults, routesWithoutSlide } from './routeTable';

// biome-ignore lint/suspicious/noExplicitAny: whoever opens a page knows its props, the stack doesn't
export type LoadView = () => Promise<{ default: ComponentType<any> }>;

export interface PageDefinition<Name extends RouteName = RouteName> {
  name: Name;
  load: LoadView;
  defaults?: Record<string, unknown>;
  animated?: boolean;
}

/** Registers a page under its route's name; its code loads when it is first opened. */
export function page<Name extends RouteName>(name: Name, load: LoadView): PageDefinition<Name> {
  const defaults: Partial<Record<RouteName, Record<string, unknown>>> = routeDefaults;
  return { name, load, defaults: defaults[name], animated: !routesWithoutSlide.includes(name) };
}
