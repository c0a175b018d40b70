import { beforeEach, describe, expect, it, vi } from 'vitest';
import { Navigator } from './Navigator';

const view = () => null;
const load = async () => ({ default: view });

describe('Navigator', () => {
  let navigator: Navigator;
  beforeEach(() => {
    navigator = new Navigator();
    navigator.register([
      { name: '/', load },
      { name: '/other_splash', load, animated: false },
      { name: '/other_common_website', load, defaults: { title: '' } },
      { name: '/convo_convo_person', load },
      { name: '/user_user_home', load },
      { name: '/other_common_map_choose', load },
      { name: '/other_common_map_show', load },
    ]);
  });

  it('answers the opener with what the page returns, and with nothing when back closes it', async () => {
    await navigator.replaceAll('/');
    const chosen = navigator.openPage('/other_common_website', { url: 'a' });
    expect(navigator.top?.props).toEqual({ title: '', url: 'a' });
    navigator.close(undefined, 'place');
    expect(await chosen).toBe('place');

    const left = navigator.openPage('/other_common_website');
    navigator.back();
    expect(await left).toBeUndefined();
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

  it('keeps one controller as long as its page, also when the view failed, and ends what that listens to', async () => {
    const calls: string[] = [];
    const create = () => {
      calls.push('made');
      return {
        ready: () => {
          calls.push('ready');
          return [() => calls.push('deaf')];
        },
        close: () => calls.push('close'),
      };
    };
    await navigator.replaceAll('/');
    const closed = navigator.openPage('/other_common_website');
    const page = navigator.top!;
    const controller = page.controller('', create);
    const leave = page.mountView('');
    expect(() => page.mountView('')).toThrow('one controller');
    leave();
    expect(page.controller('', create)).toBe(controller);
    page.mountView('');
    await navigator.replaceAll('/other_splash');
    await closed;
    expect(calls).toEqual(['made', 'ready', 'deaf', 'close']);
    expect(navigator.layers.map((layer) => layer.name)).toEqual(['/other_splash']);
  });

  it('goes back to the open page of a thing, and asks whoever is writing above it', async () => {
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
    const ask = vi.fn();
    form.confirmLeave = ask;
    await navigator.openPage('/convo_convo_person', { channelID: 'ben' });
    expect(navigator.openLayers.at(-2)).toBe(chat);
    expect([ask, reopened].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
    ask.mockImplementationOnce(async () => navigator.close());
    ask.mockImplementationOnce(async () => navigator.close(form));
    void navigator.openPage('/user_user_home', { userId: 4 });
    navigator.top!.confirmLeave = ask;
    await navigator.openPage('/convo_convo_person', { channelID: 'ben' });
    await vi.waitFor(() => expect(reopened).toHaveBeenCalledTimes(2));
    expect([navigator.top, ask.mock.calls.length]).toEqual([chat, 3]);
  });

  it('closes with Escape what lies over a page or is open on it, and leaves no page', async () => {
    await navigator.replaceAll('/');
    void navigator.openPage('/user_user_home', { userId: 2 });
    const page = navigator.top!;
    void navigator.openLayer({ kind: 'sheet', view });
    const [closePanel, askToLeave] = [vi.fn(), vi.fn()];
    navigator.escape();
    navigator.escape();
    const closed = page.addBackHandler(closePanel);
    navigator.escape();
    closed();
    page.confirmLeave = askToLeave;
    navigator.escape();
    expect([navigator.top, closePanel.mock.calls.length, askToLeave.mock.calls.length]).toEqual([page, 1, 0]);
    navigator.back();
    expect([navigator.top, askToLeave.mock.calls.length]).toEqual([page, 1]);
  });

  it('asks anew for another chat, and shows it another place, while the page of the first is still open', async () => {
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

  it('has the layer there with the tap, so that a second one opens no other', async () => {
    await navigator.replaceAll('/');
    let arrive!: (code: Awaited<ReturnType<typeof load>>) => void;
    const album = navigator.openLazy({ kind: 'page' }, () => new Promise((resolve) => (arrive = resolve)));
    expect(navigator.openLayers).toHaveLength(2);
    arrive({ default: view });
    await expect.poll(() => navigator.top?.view).toBe(view);
    navigator.close(undefined, 'photo');
    expect(await album).toBe('photo');
  });

  it('opens what comes with a tap once, and not for whoever has gone on', async () => {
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

  it('lets a controller see only while its page is uncovered', async () => {
    const calls: string[] = [];
    const seen = () => {
      calls.push('camera');
      return () => calls.push('dark');
    };
    await navigator.replaceAll('/');
    void navigator.openPage('/user_user_home', { userId: 2 });
    const page = navigator.top!;
    page.controller('', () => ({ onVisible: seen }));
    const cover = page.mountView('');
    cover();
    expect(calls).toEqual(['camera', 'dark']);
    page.mountView('');
    navigator.close();
    expect(calls).toEqual(['camera', 'dark', 'camera', 'dark']);
  });

  it('shows what lies below a page as long as fingers pull it, also if it comes to its place meanwhile', async () => {
    await navigator.replaceAll('/');
    const page = navigator.top!;
    const settled = (['startDrag', 'settle', 'startDrag', 'endDrag', 'endDrag'] as const).map((step) => {
      page[step]();
      return page.isSettled;
    });
    expect(settled).toEqual([false, false, false, false, true]);
  });

  it('lets the newest back handler of a page decide, until it is gone', async () => {
    const calls: string[] = [];
    await navigator.replaceAll('/');
    navigator.top!.addBackHandler(() => calls.push('page'));
    const closeDrawer = navigator.top!.addBackHandler(() => calls.push('drawer'));
    navigator.back();
    closeDrawer();
    navigator.back();
    expect(calls).toEqual(['drawer', 'page']);
  });

  it('takes back a page whose code does not arrive', async () => {
    await navigator.replaceAll('/');
    navigator.register([{ name: '/other_common_website', load: () => Promise.reject(new Error('offline')) }]);
    await expect(navigator.openPage('/other_common_website')).rejects.toThrow('offline');
    expect(navigator.currentRouteName).toBe('/');
  });

  it('says that a start leads nowhere, but not of a page that another one has overtaken', async () => {
    let settle!: (isThere: boolean) => void;
    const slow = () =>
      new Promise<Awaited<ReturnType<typeof load>>>((resolve, reject) => {
        settle = (isThere) => (isThere ? resolve({ default: view }) : reject(new Error('offline')));
      });
    navigator.register([{ name: '/', load: slow }]);
    navigator.showOpenFailure = vi.fn();
    await navigator.replaceAll('/other_splash');
    for (const isThere of [true, false]) {
      const overtaken = navigator.replaceAll('/').catch(() => {});
      await navigator.replaceAll('/other_splash');
      settle(isThere);
      await overtaken;
    }
    expect(navigator.currentRouteName).toBe('/other_splash');
    expect(navigator.showOpenFailure).not.toHaveBeenCalled();

    const start = navigator.replaceAll('/');
    settle(false);
    await expect(start).rejects.toThrow('offline');
    expect(navigator.showOpenFailure).toHaveBeenCalledWith('replaceFailed');
  });
});
