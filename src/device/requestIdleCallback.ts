/**
 * Safari doesn't support `requestIdleCallback`. The delay lets a page that was just opened load and paint
 * first.
 */
window.requestIdleCallback ??= (callback) =>
  window.setTimeout(callback, 200, { didTimeout: false, timeRemaining: () => 0 });
