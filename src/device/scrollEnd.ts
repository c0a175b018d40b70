/** Scrolling counts as ended after this time without a `scroll` event. */
const STILL_MS = 100;

/**
 * Sends `scrollend` events, which Safari supports only since version 26.2. Without them, the app wouldn't
 * notice that the user has swiped to another tab.
 */
function sendScrollEndEvents(): void {
  const scrolled = new Set<EventTarget>();
  let isTouched = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const sendEvents = () => {
    const stopped = [...scrolled];
    scrolled.clear();
    for (const element of stopped) element.dispatchEvent(new Event('scrollend'));
  };
  const restartTimer = () => {
    clearTimeout(timer);
    // A finger that rests on the screen can scroll on.
    if (!isTouched) timer = setTimeout(sendEvents, STILL_MS);
  };
  const onScroll = ({ target }: Event) => {
    scrolled.add(target!);
    restartTimer();
  };
  const onTouch = ({ touches }: TouchEvent) => {
    isTouched = touches.length > 0;
    restartTimer();
  };
  const options = { capture: true, passive: true };
  document.addEventListener('scroll', onScroll, options);
  document.addEventListener('touchstart', onTouch, options);
  document.addEventListener('touchend', onTouch, options);
  document.addEventListener('touchcancel', onTouch, options);
}

if (!('onscrollend' in window)) sendScrollEndEvents();
