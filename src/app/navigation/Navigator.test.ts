import { beforeEach, describe, expect, it, vi } from 'vitest';
import { Navigator } from './Navigator';

const view = () => null;
const load = async () => ({ default: view });

describe('Navigator', () => {
  let navigator: Navigator;
  beforeEach(() => {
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
  });

  it('resolves openPage with the page’s result, and with undefined if the back button closes the page', async () => {
    await navigator.replaceAll('/');
    const chosen = navigator.openPage('/other_common_website', { url: 'a' });
    expect(navigator.top?.props).toEqual({ title: '', url: 'a' });
    navigator.close(undefined, 'place');
    expect(await chosen).toBe('place');

    const closed = navigator.openPage('/other_common_website');
    navigator.back();
    expect(await closed).toBeUndefined();
    expect(navigator.currentRouteName).toBe('/');
  });

  it('closes sheets and dialogs before pages, and never the last page', async () => {
    await navigator.replaceAll('/');
    const page = navigator.openPage('/other_common_website');
    const sheet = navigator.openLayer({ kind: 'sheet', view });
    const dialog = navigator.openLayer({ kind: 'dialog', view, closesOnBack: false });
    expect(navigator.currentRouteName).toBe('/other_common_website');
    navigator.back();
    expect(navigator.openLayers).toHaveLength(4);
    navigator.close();
    await dialog;
    navigator.back();
    await sheet;
    navigator.back();
    await page;
    navigator.back();
    expect(navigator.currentRouteName).toBe('/');
  });

  it('keeps a page’s controller when its view is rendered again, and disposes its listeners when the page closes', async () => {
    const calls: string[] = [];
    const create = () => {
      calls.push('created');
      return {
        ready: () => {
          calls.push('ready');
          return [() => calls.push('disposed')];
        },
        close: () => calls.push('close'),
      };
    };
    await navigator.replaceAll('/');
    const closed = navigator.openPage('/other_common_website');
    const page = navigator.top!;
    const controller = page.controller('', create);
    const unmount = page.mountView('');
    expect(() => page.mountView('')).toThrow('one controller');
    unmount();
    expect(page.controller('', create)).toBe(controller);
    page.mountView('');
    await navigator.replaceAll('/other_splash');
    await closed;
    expect(calls).toEqual(['created', 'ready', 'disposed', 'close']);
    expect(navigator.layers.map((layer) => layer.name)).toEqual(['/other_splash']);
  });

  it('returns to an open page with the same route and id, after the user has agreed to leave unsaved input above it', async () => {
    await navigator.replaceAll('/');
    void navigator.openPage('/convo_convo_person', { channelID: 'ben' });
    const chat = navigator.top!;
    const reopened = vi.fn();
    chat.controller('', () => ({ onReopen: reopened }));
    const person = navigator.openPage('/user_user_home', { userId: 2 });
    void navigator.openPage('/user_user_home', { userId: 3 });
    void navigator.openLayer({ kind: 'sheet', view });
    void navigator.openPage('/convo_convo_person', { channelID: 'ben', clientMsgNo: 'a' });
    expect(navigator.top).toBe(chat);
    expect(reopened).toHaveBeenCalledWith({ channelID: 'ben', clientMsgNo: 'a' });
    expect(await person).toBeUndefined();

    void navigator.openLayer({ kind: 'page', view });
    const form = navigator.top!;
    const confirmLeave = vi.fn();
    form.confirmLeave = confirmLeave;
    await navigator.openPage('/convo_convo_person', { channelID: 'ben' });
    expect(navigator.openLayers.at(-2)).toBe(chat);
    expect([confirmLeave, reopened].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
    confirmLeave.mockImplementationOnce(async () => navigator.close());
    confirmLeave.mockImplementationOnce(async () => navigator.close(form));
    void navigator.openPage('/user_user_home', { userId: 4 });
    navigator.top!.confirmLeave = confirmLeave;
    await navigator.openPage('/convo_convo_person', { channelID: 'ben' });
    await vi.waitFor(() => expect(reopened).toHaveBeenCalledTimes(2));
    expect([navigator.top, confirmLeave.mock.calls.length]).toEqual([chat, 3]);
  });

  it('closes sheets and panels with Escape, but no pages', async () => {
    await navigator.replaceAll('/');
    void navigator.openPage('/user_user_home', { userId: 2 });
    const page = navigator.top!;
    void navigator.openLayer({ kind: 'sheet', view });
    const [closePanel, confirmLeave] = [vi.fn(), vi.fn()];
    navigator.escape();
    navigator.escape();
    const closed = page.addBackHandler(closePanel);
    navigator.escape();
    closed();
    page.confirmLeave = confirmLeave;
    navigator.escape();
    expect([navigator.top, closePanel.mock.calls.length, confirmLeave.mock.calls.length]).toEqual([
      page,
      1,
      0,
    ]);
    navigator.back();
    expect([navigator.top, confirmLeave.mock.calls.length]).toEqual([page, 1]);
  });

  it('opens the location picker again for another chat, and the map again for another place', async () => {
    await navigator.replaceAll('/');
    const place = (hisLatCode: number) => navigator.openPage('/other_common_map_show', { hisLatCode });
    void navigator.openPage('/convo_convo_person', { channelID: 'ben' });
    void place(30.1);
    const forBen = navigator.openPage('/other_common_map_choose');
    void navigator.openPage('/convo_convo_person', { channelID: 'cem' });
    const forCem = navigator.openPage('/other_common_map_choose');
    expect(await navigator.openPage('/other_common_map_choose')).toBeUndefined();
    navigator.close(undefined, 'bridge');
    expect(await forCem).toBe('bridge');
    expect(navigator.top?.props.channelID).toBe('cem');
    void place(30.2);
    expect(navigator.top?.props.hisLatCode).toBe(30.2);
    void place(30.1);
    expect(navigator.top?.props.hisLatCode).toBe(30.1);
    expect(await forBen).toBeUndefined();
  });

  it('openLazy adds the layer before its code has loaded, so that a double tap opens only one', async () => {
    await navigator.replaceAll('/');
    let arrive!: (code: Awaited<ReturnType<typeof load>>) => void;
    const album = navigator.openLazy({ kind: 'page' }, () => new Promise((resolve) => (arrive = resolve)));
    expect(navigator.openLayers).toHaveLength(2);
    arrive({ default: view });
    await expect.poll(() => navigator.top?.view).toBe(view);
    navigator.close(undefined, 'photo');
    expect(await album).toBe('photo');
  });

  it('loadThenOpen opens a layer once after a double tap, and not at all if the user has opened another page meanwhile', async () => {
    await navigator.replaceAll('/');
    let arrive = () => {};
    const code = () => new Promise<void>((resolve) => (arrive = resolve));
    const tap = () => navigator.loadThenOpen(code, () => void navigator.openLayer({ kind: 'sheet', view }));
    const first = tap();
    const arriveFirst = arrive;
    const second = tap();
    arriveFirst();
    arrive();
    await Promise.all([first, second]);
    expect(navigator.openLayers).toHaveLength(2);
    navigator.back();

    const late = tap();
    void navigator.openPage('/other_common_website');
    arrive();
    await late;
    expect(navigator.top?.name).toBe('/other_common_website');
  });

  it('calls onVisible when a page is uncovered, and its disposer when it is covered or closed', async () => {
    const calls: string[] = [];
    const onVisible = () => {
      calls.push('visible');
      return () => calls.push('hidden');
    };
    await navigator.replaceAll('/');
    void navigator.openPage('/user_user_home', { userId: 2 });
    const page = navigator.top!;
    page.controller('', () => ({ onVisible }));
    const cover = page.mountView('');
    cover();
    expect(calls).toEqual(['visible', 'hidden']);
    page.mountView('');
    navigator.close();
    expect(calls).toEqual(['visible', 'hidden', 'visible', 'hidden']);
  });

  it('counts a page as settled only after all drags have ended', async () => {
    await navigator.replaceAll('/');
    const page = navigator.top!;
    const settled = (['startDrag', 'settle', 'startDrag', 'endDrag', 'endDrag'] as const).map((step) => {
      page[step]();
      return page.isSettled;
    });
    expect(settled).toEqual([false, false, false, false, true]);
  });

  it('calls only the newest back handler of a page until it is removed', async () => {
    const calls: string[] = [];
    await navigator.replaceAll('/');
    navigator.top!.addBackHandler(() => calls.push('page'));
    const closeDrawer = navigator.top!.addBackHandler(() => calls.push('drawer'));
    navigator.back();
    closeDrawer();
    navigator.back();
    expect(calls).toEqual(['drawer', 'page']);
  });

  it('closes a page whose code can’t be loaded', async () => {
    await navigator.replaceAll('/');
    navigator.pages.register([
      { name: '/other_common_website', load: () => Promise.reject(new Error('offline')) },
    ]);
    await expect(navigator.openPage('/other_common_website')).rejects.toThrow('offline');
    expect(navigator.currentRouteName).toBe('/');
  });

  it('reports that replaceAll has failed, unless a later replaceAll has succeeded', async () => {
    let finishLoading!: (succeeds: boolean) => void;
    const slow = () =>
      new Promise<Awaited<ReturnType<typeof load>>>((resolve, reject) => {
        finishLoading = (succeeds) => (succeeds ? resolve({ default: view }) : reject(new Error('offline')));
      });
    navigator.pages.register([{ name: '/', load: slow }]);
    navigator.showOpenFailure = vi.fn();
    await navigator.replaceAll('/other_splash');
    for (const succeeds of [true, false]) {
      const outdated = navigator.replaceAll('/').catch(() => {});
      await navigator.replaceAll('/other_splash');
      finishLoading(succeeds);
      await outdated;
    }
    expect(navigator.currentRouteName).toBe('/other_splash');
    expect(navigator.showOpenFailure).not.toHaveBeenCalled();

    const start = navigator.replaceAll('/');
    finishLoading(false);
    await expect(start).rejects.toThrow('offline');
    expect(navigator.showOpenFailure).toHaveBeenCalledWith('replaceFailed');
  });
});
