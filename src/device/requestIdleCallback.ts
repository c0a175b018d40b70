/** Safari doesn't support it. The delay lets the page that was just opened load and paint first. */
window.requestIdleCallback ??= (callback) =>
  window.setTimeout(callback, 200, { didTimeout: false, timeRemaining: () => 0 });
