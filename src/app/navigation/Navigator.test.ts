/*
 * Runs the navigator against real layers and controller lifecycles, without rendering React. Every
 * test starts from a new navigator whose stack holds just the root page, so a length of 2 means
 * that one layer was opened. Opening a page or layer returns a promise for its result, which
 * settles when the layer closes; tests therefore keep that promise or discard it with `void`, and
 * read `navigator.top` straight away. Where a controller matters, the test plays the part of the
 * view: it calls `controller`, then `mountView`, and then the returned unmount function.
 */
import { runInAction } from 'mobx';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { createDeferred } from '../createDeferred';
import { Navigator } from './Navigator';

const view = () => null;
type LoadedCode = { default: typeof view };
/**
 * Has the shape of a dynamic import of a module with a default export, but resolves at once.
 */
const load = async (): Promise<LoadedCode> => ({ default: view });

let navigator: Navigator;
beforeEach(async () => {
  navigator = new Navigator();
  navigator.pages.register([
    { name: '/', load },
    { name: '/other_splash', load, animated: false },
    { name: '/other_common_website', load, defaults: { title: '' } },
    { name: '/convo_convo_person', load },
    { name: '/user_user_home', load },
    { name: '/other_common_map_choose', load },
    { name: '/other_common_map_show', load },
  ]);
  // Awaited so that the root page is in place before a test opens anything above it.
  await navigator.replaceAll('/');
});

/**
 * A chat is recognised by its channel alone: calls that differ just in `clientMsgNo` lead to the
 * same page, which receives the new value through `onReopen`.
 */
const openChat = (channelID: string, clientMsgNo?: string) =>
  navigator.openPage('/convo_convo_person', clientMsgNo ? { channelID, clientMsgNo } : { channelID });
const openUser = (userId: number) => navigator.openPage('/user_user_home', { userId });

describe('openPage', () => {
  it('passes its arguments and the route’s default values to the page', () => {
    // Awaiting this call would hang, because nothing closes the page. The props can be read at
    // once, since the layer is on the stack before the route's code has loaded.
    void navigator.openPage('/other_common_website', { url: 'a' });
    expect(navigator.top?.props).toEqual({ title: '', url: 'a' });
  });

  it('returns the page’s result', async () => {
    const result = navigator.openPage('/other_common_website');
    // The first argument selects the layer to close, and undefined stands for the topmost one. The
    // second becomes the result that `openPage` resolves with.
    navigator.close(undefined, 'place');
    expect(await result).toBe('place');
  });

  it('returns undefined if the user leaves the page with the back button', async () => {
    const result = navigator.openPage('/other_common_website');
    navigator.back();
    expect(await result).toBeUndefined();
    expect(navigator.currentRouteName).toBe('/');
  });

  it('returns to the previous page if the new page’s code can’t be loaded', async () => {
    // Registering a name again replaces its loader. This affects the current test alone, as the
    // next one gets a new navigator.
    navigator.pages.register([
      { name: '/other_common_website', load: () => Promise.reject(new Error('offline')) },
    ]);
    // The page is already on the stack when loading fails, so the navigator has to take it off
    // again as well as pass the error on to the caller.
    await expect(navigator.openPage('/other_common_website')).rejects.toThrow('offline');
    expect(navigator.currentRouteName).toBe('/');
  });
});

describe('opening a page that is already open', () => {
  /** Opens Ben's chat, and records when it is opened again. */
  function openBensChat() {
    void openChat('ben');
    const chat = navigator.top!;
    const onReopen = vi.fn();
    // The controller is created without mounting a view. That is enough here, because `reopen`
    // calls `onReopen` on each controller the layer holds, mounted or not.
    chat.controller('', () => ({ onReopen }));
    return { chat, onReopen };
  }

  it('returns to the existing page and closes all pages opened since', async () => {
    const { chat, onReopen } = openBensChat();
    const userPage = openUser(2);
    void openUser(3);
    void navigator.openLayer({ kind: 'sheet', view });
    // The stack is now root, Ben's chat, user 2, user 3 and the sheet. This call closes the upper
    // three and hands the new props to the chat instead of opening a sixth layer.
    void openChat('ben', 'a');
    expect(navigator.top).toBe(chat);
    expect(onReopen).toHaveBeenCalledWith({ channelID: 'ben', clientMsgNo: 'a' });
    // Pages closed on the way back still settle their promises, so callers waiting for a result
    // aren't left hanging.
    expect(await userPage).toBeUndefined();
  });

  it('asks the user before closing a page with unsaved input', async () => {
    const { chat, onReopen } = openBensChat();
    void navigator.openLayer({ kind: 'page', view });
    const form = navigator.top!;
    // A `confirmLeave` that closes nothing stands for a user who decides to keep editing.
    const confirmLeave = vi.fn();
    form.confirmLeave = confirmLeave;
    await openChat('ben');
    expect(confirmLeave).toHaveBeenCalledTimes(1);
    // The form must still lie above the chat, and the chat mustn't be told about a reopening that
    // didn't happen.
    expect(navigator.openLayers.slice(-2)).toEqual([chat, form]);
    expect(onReopen).not.toHaveBeenCalled();
  });

  it('returns to the existing page if the user agrees to discard all unsaved input', async () => {
    const { chat, onReopen } = openBensChat();
    // Closes the topmost layer, as if the user had agreed. With users 4 and 5 above the chat, the
    // page of user 5 is asked and closed first, then that of user 4, which makes two calls before
    // the chat is on top.
    const confirmLeave = vi.fn(async () => navigator.close());
    for (const userId of [4, 5]) {
      void openUser(userId);
      navigator.top!.confirmLeave = confirmLeave;
    }
    await openChat('ben');
    // Polls, so that the test doesn't depend on `onReopen` having run by the time `openChat`
    // resolves.
    await vi.waitFor(() => expect(onReopen).toHaveBeenCalledTimes(1));
    expect(confirmLeave).toHaveBeenCalledTimes(2);
    expect(navigator.top).toBe(chat);
  });

  it('doesn’t close the login page if the session ends while the user is asked to discard input', async () => {
    openBensChat();
    void openUser(4);
    // Replaces the whole stack while the navigator is waiting for the user's answer. The chat it
    // was returning to is then gone, so it must stop rather than go on closing layers until it
    // finds that chat.
    const endSession = vi.fn(() => navigator.replaceAll('/other_splash'));
    navigator.top!.confirmLeave = endSession;
    await openChat('ben');
    // The mock recorded the promise from `replaceAll`. Waiting for it makes sure that the login
    // page has had time to open before the route is checked.
    await endSession.mock.results[0]!.value;
    expect(navigator.currentRouteName).toBe('/other_splash');
  });

  it('returns to the open map of the same place, but opens a new map for another place', () => {
    const showPlace = (hisLatCode: number, hisLngCode: number) =>
      navigator.openPage('/other_common_map_show', { hisLatCode, hisLngCode });
    void showPlace(30.1, 120.1);
    const firstMap = navigator.top;
    void showPlace(30.1, 120.2);
    expect(navigator.top?.props.hisLngCode).toBe(120.2);
    // Both coordinates must match. The second place differs only in longitude, 120.2 instead of
    // 120.1, and got its own map; this third call matches the first map and returns to it.
    void showPlace(30.1, 120.1);
    expect(navigator.top).toBe(firstMap);
  });

  // Reusing the first picker would close Cem's chat and deliver the place to Ben's. The stack is
  // root, Ben, picker, Cem, picker, and each result must reach the caller that opened that picker.
  it('opens a separate location picker for each chat in which the user sends a location', async () => {
    void openChat('ben');
    const placeForBen = navigator.openPage('/other_common_map_choose');
    void openChat('cem');
    const placeForCem = navigator.openPage('/other_common_map_choose');
    navigator.close(undefined, 'bridge');
    expect(await placeForCem).toBe('bridge');
    expect(navigator.top?.props.channelID).toBe('cem');

    // Closes Cem's chat, so that the picker opened from Ben's chat is on top for the next call.
    navigator.close();
    navigator.close(undefined, 'tower');
    expect(await placeForBen).toBe('tower');
  });

  it('doesn’t open a second location picker after a double tap', async () => {
    void navigator.openPage('/other_common_map_choose');
    // This await can finish although the first picker stays open: with a picker already on top,
    // the second call opens nothing and resolves with undefined.
    expect(await navigator.openPage('/other_common_map_choose')).toBeUndefined();
    expect(navigator.openLayers).toHaveLength(2);
  });
});

describe('the back button', () => {
  it('closes the topmost sheet or page, but never the last page', async () => {
    const page = navigator.openPage('/other_common_website');
    const sheet = navigator.openLayer({ kind: 'sheet', view });
    // A sheet has no route name, so the current route is still that of the page below it.
    expect(navigator.currentRouteName).toBe('/other_common_website');
    navigator.back();
    await sheet;
    navigator.back();
    await page;
    // Only the root page is left by now, and this press must leave it open.
    navigator.back();
    expect(navigator.currentRouteName).toBe('/');
  });

  it('doesn’t close a dialog whose `closesOnBack` is false', () => {
    void navigator.openLayer({ kind: 'dialog', view, closesOnBack: false });
    navigator.back();
    expect(navigator.openLayers).toHaveLength(2);
  });

  // A handler replaces the default action of the back button, so the page stays open both times.
  // Once the drawer's handler is removed, the one added before it takes over.
  it('calls only the back handler that was added last', () => {
    const calls: string[] = [];
    navigator.top!.addBackHandler(() => calls.push('page'));
    const removeDrawerHandler = navigator.top!.addBackHandler(() => calls.push('drawer'));
    navigator.back();
    removeDrawerHandler();
    navigator.back();
    expect(calls).toEqual(['drawer', 'page']);
  });

  it('keeps the other back handlers if the same handler is removed twice', () => {
    const onBack = vi.fn();
    navigator.top!.addBackHandler(onBack);
    const removeDrawerHandler = navigator.top!.addBackHandler(() => {});
    removeDrawerHandler();
    // The second removal must find nothing to delete. If removing meant dropping whichever handler
    // was added last, this call would take away `onBack`.
    removeDrawerHandler();
    navigator.back();
    expect(onBack).toHaveBeenCalledOnce();
  });

  it('doesn’t call a back handler that was removed earlier in the same MobX action', () => {
    const page = navigator.top!;
    const closeDrawer = vi.fn();
    const removeDrawerHandler = page.addBackHandler(closeDrawer);
    // Inside an action, MobX can keep a computed value cached until the action ends. If `onBack`
    // were computed, the second `back` could still get the removed handler, since changes to
    // `backHandlers` aren't tracked.
    runInAction(() => {
      navigator.back();
      removeDrawerHandler();
      navigator.back();
    });
    expect(closeDrawer).toHaveBeenCalledOnce();
  });
});

describe('the Escape key', () => {
  it('closes sheets, but not pages', () => {
    void openUser(2);
    const page = navigator.top;
    void navigator.openLayer({ kind: 'sheet', view });
    navigator.escape();
    expect(navigator.top).toBe(page);
    navigator.escape();
    expect(navigator.top).toBe(page);
  });

  it('closes a dialog that ignores the back button only if a tap outside closes it, too', () => {
    const dialog = { kind: 'dialog', view, closesOnBack: false } as const;
    // With both options false, the dialog can be closed only by its own buttons. The second dialog
    // keeps the default `barrierDismissible` of true, which is what lets Escape close it.
    void navigator.openLayer({ ...dialog, barrierDismissible: false });
    const forcedUpdate = navigator.top;
    void navigator.openLayer(dialog);
    navigator.escape();
    expect(navigator.top).toBe(forcedUpdate);
    navigator.escape();
    expect(navigator.top).toBe(forcedUpdate);
  });

  // Escape runs handlers added with `addBackHandler`, but doesn't fall back to `confirmLeave` as
  // the back button does. It therefore can't simply call the layer's `onBack`, which returns
  // either of them.
  it('closes a panel within a page, but not the page itself', () => {
    const page = navigator.top!;
    const confirmLeave = vi.fn();
    page.confirmLeave = confirmLeave;
    const closePanel = vi.fn();
    const removeHandler = page.addBackHandler(closePanel);
    navigator.escape();
    expect(closePanel).toHaveBeenCalledTimes(1);

    removeHandler();
    navigator.escape();
    expect(confirmLeave).not.toHaveBeenCalled();
    navigator.back();
    expect(confirmLeave).toHaveBeenCalledTimes(1);
  });
});

describe('a page or sheet whose code loads on demand', () => {
  it('opens immediately with `openLazy`, before the code has loaded', async () => {
    const code = createDeferred<LoadedCode>();
    const photo = navigator.openLazy({ kind: 'page' }, () => code.promise);
    expect(navigator.openLayers).toHaveLength(2);
    code.resolve({ default: view });
    // The view is set some time after the promise resolves, so the test polls for it.
    await expect.poll(() => navigator.top?.view).toBe(view);
    navigator.close(undefined, 'photo');
    expect(await photo).toBe('photo');
  });

  it.each(['loads', 'fails to load'])(
    'doesn’t appear if the user leaves before its code %s',
    async (outcome) => {
      const code = createDeferred<LoadedCode>();
      navigator.showOpenFailure = vi.fn();
      // The promise may reject when loading fails. Catching that lets the test go on to what
      // matters: no error message appears for a page the user has already left.
      const photo = navigator.openLazy({ kind: 'page' }, () => code.promise).catch(() => {});
      navigator.back();
      if (outcome === 'loads') code.resolve({ default: view });
      else code.reject(new Error('offline'));
      await photo;
      // `layers` also contains closed layers that are still playing their exit animation, so this
      // check is stricter than one on `openLayers`.
      expect(navigator.layers).toHaveLength(1);
      expect(navigator.showOpenFailure).not.toHaveBeenCalled();
    },
  );

  it('opens only once with `loadThenOpen`, even after a double tap', async () => {
    const code = createDeferred();
    const tap = () =>
      navigator.loadThenOpen(
        () => code.promise,
        () => void navigator.openLayer({ kind: 'sheet', view }),
      );
    // Both taps wait for the same code, so the second comes before the first has opened anything.
    // The navigator has to remember the pending opening, as the stack doesn't show it yet.
    const taps = [tap(), tap()];
    code.resolve();
    await Promise.all(taps);
    expect(navigator.openLayers).toHaveLength(2);
  });

  it('doesn’t open with `loadThenOpen` if the user opens another page while the code loads', async () => {
    const code = createDeferred();
    const open = vi.fn();
    const opening = navigator.loadThenOpen(() => code.promise, open);
    // Changes what is on top while the code is still loading. A sheet that opened now would cover
    // a page it doesn't belong to.
    void navigator.openPage('/other_common_website');
    code.resolve();
    await opening;
    expect(open).not.toHaveBeenCalled();
  });
});

describe('a page’s controller', () => {
  it('is created and started only once, even if the page is rendered again', async () => {
    const ready = vi.fn();
    const create = vi.fn(() => ({ ready }));
    const page = navigator.top!;
    const controller = page.controller('', create);
    const unmount = page.mountView('');
    // Two mounted views can't share one lifecycle. After `unmount`, mounting is allowed again, and
    // `ready` isn't repeated because the lifecycle already has its list of disposers.
    expect(() => page.mountView('')).toThrow('one controller');
    unmount();
    expect(page.controller('', create)).toBe(controller);
    page.mountView('');
    expect(create).toHaveBeenCalledTimes(1);
    expect(ready).toHaveBeenCalledTimes(1);
  });

  it('is closed after its listeners have been removed', async () => {
    const calls: string[] = [];
    void navigator.openPage('/other_common_website');
    const page = navigator.top!;
    page.controller('', () => ({
      ready: () => [() => calls.push('listener removed')],
      close: () => calls.push('closed'),
    }));
    page.mountView('');
    await navigator.replaceAll('/other_splash');
    // A second tap on a page's close button closes the page again during its exit animation.
    navigator.close(page);
    // The order matters because a listener that is still active could reach a controller that has
    // already closed. The exact list also shows that the second `close` had no effect, as
    // `Layer.close` would otherwise run both functions again.
    expect(calls).toEqual(['listener removed', 'closed']);
    expect(navigator.layers.map(({ name }) => name)).toEqual(['/other_splash']);
  });

  it('is notified when the page appears, is covered or closes', () => {
    const calls: string[] = [];
    const onVisible = () => {
      calls.push('visible');
      return () => calls.push('hidden');
    };
    void openUser(2);
    const page = navigator.top!;
    page.controller('', () => ({ onVisible }));
    const cover = page.mountView('');
    cover();
    expect(calls).toEqual(['visible', 'hidden']);
    const unmount = page.mountView('');
    navigator.close();
    // Closing the page has already run the disposer and cleared it, so the later unmount adds no
    // third 'hidden'.
    unmount();
    expect(calls).toEqual(['visible', 'hidden', 'visible', 'hidden']);
  });

  it('doesn’t start again when a closed page is rendered for its exit animation', () => {
    const ready = vi.fn();
    const onVisible = vi.fn();
    void openUser(2);
    const page = navigator.top!;
    page.controller('', () => ({ ready, onVisible }));
    navigator.close();
    // The layer passes its `isClosed` to the lifecycle, which then skips both `ready` and
    // `onVisible`.
    page.mountView('');
    expect(ready).not.toHaveBeenCalled();
    expect(onVisible).not.toHaveBeenCalled();
  });
});

it('`isSettled` is false until the user stops dragging the page', () => {
  const page = navigator.top!;
  page.startDrag();
  // The enter animation ends during a drag. With one active drag, `settle` leaves `isSettled`
  // false; the count then goes to 2, 1 and 0, and only 0 settles the page.
  page.settle();
  expect(page.isSettled).toBe(false);
  page.startDrag();
  page.endDrag();
  expect(page.isSettled).toBe(false);
  page.endDrag();
  expect(page.isSettled).toBe(true);
});

describe('replacing all open pages', () => {
  /** Delays the code of the root screen until the test resolves the returned promise. */
  function loadRootSlowly() {
    const code = createDeferred<LoadedCode>();
    // Overrides the loader of the root page, which must not be open already. That is why the
    // `beforeEach` below first moves to another page.
    navigator.pages.register([{ name: '/', load: () => code.promise }]);
    return code;
  }

  beforeEach(async () => {
    await navigator.replaceAll('/other_splash');
    navigator.showOpenFailure = vi.fn();
  });

  it('shows an error message if the new page’s code can’t be loaded', async () => {
    const code = loadRootSlowly();
    const opening = navigator.replaceAll('/');
    code.reject(new Error('offline'));
    await expect(opening).rejects.toThrow('offline');
    // The failure is reported twice: to the user through this callback, and to the caller through
    // the rejected promise.
    expect(navigator.showOpenFailure).toHaveBeenCalledWith('replaceFailed');
  });

  const outcomes = ['loads', 'fails to load'] as const;
  it.each(outcomes)('shows the page requested last, even if an earlier one %s later', async (outcome) => {
    const code = loadRootSlowly();
    // Still waiting for its code when the next request finishes. The catch is for the failing
    // case, where an outdated request may reject but must neither show an error nor change the
    // page.
    const outdated = navigator.replaceAll('/').catch(() => {});
    await navigator.replaceAll('/other_splash');
    if (outcome === 'loads') code.resolve({ default: view });
    else code.reject(new Error('offline'));
    await outdated;
    expect(navigator.currentRouteName).toBe('/other_splash');
    expect(navigator.showOpenFailure).not.toHaveBeenCalled();
  });
});
