import type { ComponentType } from 'react';
import { type RouteName, routeDefaults, routesWithoutSlide } from './routeTable';

export interface PageDefinition {
  name: RouteName;
  load: () => Promise<{ default: ComponentType<Record<string, unknown>> }>;
  defaults?: Record<string, unknown>;
  animated?: boolean;
}

/** Registers a page under its route's name; its code loads when it is first opened. */
export function page(
  name: RouteName,
  // biome-ignore lint/suspicious/noExplicitAny: the route table types the arguments where the page is opened
  load: () => Promise<{ default: ComponentType<any> }>,
): PageDefinition {
  const defaults: Partial<Record<RouteName, Record<string, unknown>>> = routeDefaults;
  return { name, load, defaults: defaults[name], animated: !routesWithoutSlide.includes(name) };
}
