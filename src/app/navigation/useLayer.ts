import { createContext, useContext, useEffect } from 'react';
import { type Services, useServices } from '../services';
import type { Layer } from './Layer';
import { navigator } from './Navigator';

export const LayerContext = createContext<Layer | undefined>(undefined);

export function useLayer(): Layer {
  const layer = useContext(LayerContext);
  if (!layer) throw new Error('useLayer must be called inside a page, sheet or dialog');
  return layer;
}

/**
 * Returns a function that closes the current page, sheet or dialog. The function's argument becomes the
 * result of the closed layer.
 */
export function useClose<Result = unknown>() {
  const layer = useLayer();
  return (result?: Result) => navigator.close(layer, result);
}

/** The name of a part of a layer, such as a tab of the root screen. Each part has its own controller. */
export const PartContext = createContext('');

/**
 * Returns the controller of the current page. It is created once per page, even if the view fails and is
 * rendered again. The signal is aborted when the page is closed. Child views get the controller from their
 * parent.
 *
 * React stops effects while another page covers this one, so work that must continue belongs in the
 * controller.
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

/** Overrides what the system's back button does on this page. */
export function useBackHandler(handler: (() => unknown) | undefined) {
  const layer = useLayer();
  useEffect(() => handler && layer.addBackHandler(handler), [layer, handler]);
}

/**
 * Calls `confirmLeave` instead of closing the page when the user wants to leave it, for example to ask
 * whether to discard unsaved input. Handlers of `useBackHandler` take precedence when the user presses back.
 */
export function useLeaveHandler(confirmLeave: (() => unknown) | undefined) {
  const layer = useLayer();
  // This effect has no cleanup, because React also runs cleanups while another page covers this one, and the
  // handler must stay.
  useEffect(() => {
    layer.confirmLeave = confirmLeave;
  }, [layer, confirmLeave]);
}
