import { createContext, useContext, useEffect } from 'react';
import { type Services, useServices } from '../services';
import type { Layer } from './Layer';
import { navigator } from './Navigator';

export const LayerContext = createContext<Layer | undefined>(undefined);

/** The page, sheet or dialog that this view belongs to. */
export function useLayer(): Layer {
  const layer = useContext(LayerContext);
  if (!layer) throw new Error('This view is drawn outside of any page');
  return layer;
}

/** Closes the page, sheet or dialog that this view belongs to, with the result that its opener waits for. */
export function useClose<Result = unknown>() {
  const layer = useLayer();
  return (result?: Result) => navigator.close(layer, result);
}

/** Names a part of a layer that has a controller of its own. */
export const PartContext = createContext('');

/**
 * The controller of a page: one for each, made once, also when the view fails and is tried again. It begins with
 * `ready` after the first drawing and ends when the page leaves the stack. Effects stop while another page lies
 * above; whatever must go on belongs into the controller. Views within the page get it from their parent. The signal
 * is aborted when the page leaves: work that waits for an answer looks there before it goes on.
 */
export function usePageController<C extends object>(
  create: (services: Services, signal: AbortSignal) => C,
): C {
  const layer = useLayer();
  const part = useContext(PartContext);
  const services = useServices();
  const controller = layer.controller(part, () => create(services, layer.signal));
  useEffect(() => layer.mountView(part), [layer, part]);
  return controller;
}

/** What the system's back button does here instead of closing the page. */
export function useBackHandler(handler: (() => unknown) | undefined) {
  const layer = useLayer();
  useEffect(() => handler && layer.addBackHandler(handler), [layer, handler]);
}

/**
 * The way out of the page, which may ask first because something made here would be lost: the back button goes through
 * it once nothing is open any more, and whatever else leads the user away.
 */
export function useLeaveHandler(ask: (() => unknown) | undefined) {
  const layer = useLayer();
  // It isn't taken back when another page covers this one, which ends all effects.
  useEffect(() => {
    layer.confirmLeave = ask;
  }, [layer, ask]);
}
