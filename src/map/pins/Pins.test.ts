/*
 * Exercises the pins of a user against a simulated back end, including refusals, lost answers and
 * a missing network. `openPins` starts an app, loads two pins and also returns the back end, whose
 * `state` a test can change between steps. The pin objects show a change at once, while debouncing
 * and retries wait for the fake clock, so a test has to advance it before it looks at the outcome.
 * Expectations cover both sides: what `pins` shows, and what the back end has received or stored.
 */
import { Code, ConnectError, type ConnectRouter } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { createDeferred } from '@/app/createDeferred';
import { navigator } from '@/app/navigation/Navigator';
import { t } from '@/app/texts/texts';
import { startTestApp } from '@/test/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { toWorld } from '@/ui_kit/map/mercator';
import { HomeController } from '../home/HomeController';
import { pinsOf } from '../stores';
import { addPin } from './addPin';
import { Pins } from './Pins';

// The icons of some components are loaded as soon as these components are imported.
vi.hoisted(() => vi.stubGlobal('Image', class {}));

const shanghai = { latitude: 31.23, longitude: 121.47 };
const hangzhou = { latitude: 30.25, longitude: 120.16 };

// With fake timers, waits of up to 10 seconds take no real time, and a test decides exactly how
// far a retry or a debounced request has come.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A simulated back end with two pins: one that others see in Hangzhou, and one that was never placed. */
class PinBackEnd {
  /**
   * The two refusing states reject a request before anything is stored, and `refuses places` still
   * accepts switching. `loses answers` stores the change and then fails. These three leave the
   * list readable; `is offline` also blocks the list.
   */
  state: 'works' | 'refuses changes' | 'refuses places' | 'loses answers' | 'is offline' = 'works';
  /** The requests that switched a pin on or off. */
  readonly switchRequests: { pin: number; isOn: boolean }[] = [];
  /**
   * Lets a test hold back a list response, in order to make it arrive after newer events.
   */
  beforeListResponse = async () => {};
  /**
   * A latitude and longitude of 0 mean that the pin isn't on the map.
   */
  private readonly pins = [
    { shadowNumber: 701, valid: true, ...hangzhou, city: '杭州' },
    { shadowNumber: 702, valid: false, latitude: 0, longitude: 0, city: '' },
  ];

  readonly register = (router: ConnectRouter) =>
    router.service(Product, {
      getShadowList: async () => {
        this.failIfOffline();
        // Copied before the wait below, so a delayed response contains the pins as they were when
        // the request came in. Without the copies, later changes would slip into the old response
        // and the tests of late responses would prove nothing.
        const list = this.pins.map((pin) => ({ ...pin }));
        await this.beforeListResponse();
        return { list };
      },
      updateShadowLocation: ({ shadowNumber, latitude, longitude }) => {
        this.failIfOffline();
        if (this.state === 'refuses places') throw new ConnectError('Not here', Code.InvalidArgument);
        // Removing a pin arrives here as latitude 0 and clears the city. Any other latitude, such
        // as 31.23, gives the city of the only new place that the tests compare.
        return this.change(shadowNumber, { latitude, longitude, city: latitude ? '上海' : '' });
      },
      updateShadowValid: ({ shadowNumber, valid }) => {
        this.failIfOffline();
        // Recorded before the change is attempted, so refused requests count too, but requests
        // made offline don't.
        this.switchRequests.push({ pin: shadowNumber, isOn: valid });
        return this.change(shadowNumber, { valid });
      },
    });

  /** The numbers of the pins that are on the map. */
  get placedPins(): number[] {
    return this.pins.filter(({ latitude }) => latitude !== 0).map(({ shadowNumber }) => shadowNumber);
  }

  /**
   * Adds the pin on the server alone. The client learns of it from the next list it loads.
   */
  sellPin(): void {
    this.pins.push({ shadowNumber: 703, valid: false, latitude: 0, longitude: 0, city: '' });
  }

  private failIfOffline(): void {
    if (this.state === 'is offline') throw new ConnectError('', Code.Unavailable);
  }

  /**
   * The order matters: a refusal comes before the change is stored, a lost answer after it. The
   * client sees an error in both cases, but the stored data differ.
   */
  private change(shadowNumber: number, changes: Partial<(typeof this.pins)[0]>) {
    if (this.state === 'refuses changes') throw new ConnectError('Not now', Code.InvalidArgument);
    Object.assign(this.pins.find((pin) => pin.shadowNumber === shadowNumber)!, changes);
    if (this.state === 'loses answers') throw new ConnectError('', Code.Unavailable);
    return {};
  }
}

/**
 * Starts each test with its own back end and with pins 701 (placed) and 702 (unplaced) already
 * loaded, in this order.
 */
async function openPins() {
  const server = new PinBackEnd();
  const { services } = await startTestApp({ backEnd: server.register });
  // Brings the profile in line with the two pins that the back end has.
  await services.currentUser.changeProfile({ shadowCount: 2 });
  const pins = pinsOf(services);
  await pins.load();
  const [placed, unplaced] = pins.list;
  return { services, pins, placed: placed!, unplaced: unplaced!, server };
}

describe('a pin (a place on the map where others see the user)', () => {
  it('becomes visible to others when the user places the pin', async () => {
    const { pins, unplaced } = await openPins();
    // `toBe` compares identity: the list hands out the same object, so later checks on `unplaced`
    // see what `pins` changes.
    expect(pins.unplaced).toBe(unplaced);
    expect(await pins.place(unplaced, shanghai)).toBe(true);
    // The pin was off before, so placing it has also turned it on.
    expect(unplaced).toMatchObject({ position: shanghai, isOn: true });
    expect(pins.unplaced).toBeUndefined();
  });

  it('shows the name of its new city after the user has moved it there', async () => {
    const { pins, placed } = await openPins();
    await pins.place(placed, shanghai);
    // The answer to the move contains no city. The name arrives with the list, so the pending
    // requests need a chance to finish first.
    await vi.advanceTimersByTimeAsync(0);
    expect(placed.city).toBe('上海');
  });

  it('becomes invisible to others when the user removes the pin', async () => {
    const { pins, placed } = await openPins();
    expect(await pins.remove(placed)).toBe(true);
    expect(placed).toMatchObject({ position: undefined, isOn: false });
  });

  it('prevents the user from placing another pin within 500 m', async () => {
    const { pins } = await openPins();
    // A difference of 0.0005 degrees of latitude is about 55 m, well within the limit. Shanghai is
    // more than 100 km away.
    expect(pins.hasPinNear({ ...hangzhou, latitude: 30.2505 })).toBe(true);
    expect(pins.hasPinNear(shanghai)).toBe(false);
  });

  it('isn’t placed if the center of the map is too close to another pin', async () => {
    const { services, unplaced } = await openPins();
    const { map, pinPlacement } = new HomeController(services);
    map.camera.jumpTo({ center: toWorld(hangzhou), zoom: 15 });
    const placing = pinPlacement.placeAtCenter(unplaced);
    expect(navigator.top?.kind).toBe('dialog');
    // `placeAtCenter` returns the promise of the dialog, so the dialog has to be closed before the
    // test can wait for `placing`.
    navigator.close(navigator.top!);
    await placing;
    expect(unplaced.position).toBeUndefined();
  });

  it('is shown from the cache if the server can’t be reached after a restart', async () => {
    const { services, server } = await openPins();
    server.state = 'is offline';
    // A second `Pins` on the same services has an empty memory but the same storage, like the app
    // after a restart.
    const restarted = new Pins(services);
    void restarted.load();
    await vi.advanceTimersByTimeAsync(0);
    expect(restarted.list).toMatchObject([{ position: hangzhou, isOn: true }, { position: undefined }]);
  });

  it.each([0, 1])('can be placed before all pins have loaded (%i of 2 loaded)', async (loadedCount) => {
    const { services, pins, unplaced } = await openPins();
    // Shortens the list to imitate loading that isn't complete: with 0 no pin is known, with 1
    // only the placed one, so the free pin is missing in both cases.
    pins.list = pins.list.slice(0, loadedCount);
    const adding = addPin(new HomeController(services));
    // Checked before the first `await`, because the user must not be able to tap again while the
    // missing pin loads.
    expect(overlay.isBlocking).toBe(true);
    await adding;
    // Looks the pin up by number, since a pin that was dropped from the list may return as a
    // different object.
    const added = pins.list.find(({ number }) => number === unplaced.number);
    expect(added).toMatchObject({ position: expect.anything(), isOn: true });
  });

  it('isn’t reported as used up if the pin can’t be loaded', async () => {
    const { services, pins, server } = await openPins();
    pins.list = pins.list.slice(0, 1);
    server.state = 'is offline';
    // Clears any earlier message, so that the one found below must come from `addPin`.
    overlay.closeToast();
    void addPin(new HomeController(services));
    await vi.advanceTimersByTimeAsync(1000);
    expect(overlay.toast?.text).toBe(t('serviceUnavailable'));
    expect(navigator.openLayers).toEqual([]);
  });
});

describe('if the server refuses a change to a map pin', () => {
  it('a newly placed pin is taken off the map again', async () => {
    const { pins, unplaced, server } = await openPins();
    server.state = 'refuses changes';
    expect(await pins.place(unplaced, shanghai)).toBe(false);
    expect(unplaced.position).toBeUndefined();
  });

  it('a pin whose place is refused isn’t turned on', async () => {
    const { pins, unplaced, server } = await openPins();
    // Switching would still be accepted in this state, so a pin that stays off shows that no
    // switching follows a refused place.
    server.state = 'refuses places';
    expect(await pins.place(unplaced, shanghai)).toBe(false);
    expect(unplaced).toMatchObject({ position: undefined, isOn: false });
  });

  it('the button for placing the pin stays on the map', async () => {
    const { services, unplaced, server } = await openPins();
    const { pinPlacement } = new HomeController(services);
    // Showing an unplaced pin marks the user as choosing a place, which keeps the button visible
    // until a placement is accepted.
    await pinPlacement.show(unplaced);
    server.state = 'refuses places';
    await pinPlacement.placeAtCenter(unplaced);
    expect(pinPlacement.isButtonShown).toBe(true);
  });

  it('a removed pin returns to its place on the map', async () => {
    const { pins, placed, server } = await openPins();
    server.state = 'refuses changes';
    expect(await pins.remove(placed)).toBe(false);
    expect(placed.position).toEqual(hangzhou);
  });

  it('a pin that the user wanted to remove is at least hidden from others', async () => {
    const { pins, placed, server } = await openPins();
    server.state = 'refuses places';
    expect(await pins.remove(placed)).toBe(false);
    await vi.advanceTimersByTimeAsync(0);
    // The back end refuses to clear the place but accepts the switch, so exactly one request to
    // hide the pin gets through.
    expect(server.switchRequests).toEqual([{ pin: 701, isOn: false }]);
    expect(placed).toMatchObject({ position: hangzhou, isOn: false });
  });

  it('a pin that the user has just hidden becomes visible again', async () => {
    const { pins, placed, server } = await openPins();
    server.state = 'refuses changes';
    pins.setOn(placed, false);
    // The switch reacts before any answer. The refusal arrives during the following 3 seconds and
    // turns it back.
    expect(placed.isOn).toBe(false);
    await vi.advanceTimersByTimeAsync(3000);
    expect(placed.isOn).toBe(true);
  });

  it('a pin stays on if an earlier attempt has turned it on, but the response was lost', async () => {
    const { pins, unplaced, server } = await openPins();
    // The back end stores that the pin is on, but the client gets an error and can't tell.
    // Refusing the later attempts must not turn the switch off, because that would contradict the
    // server.
    server.state = 'loses answers';
    pins.setOn(unplaced, true, { debounceMs: 0 });
    await vi.advanceTimersByTimeAsync(1000);
    server.state = 'refuses changes';
    await vi.advanceTimersByTimeAsync(10_000);
    expect(unplaced.isOn).toBe(true);
  });
});

it('a newly bought pin stays in the list when an older response arrives late', async () => {
  const { pins, server } = await openPins();
  const oldResponse = createDeferred();
  server.beforeListResponse = () => oldResponse.promise;
  const loadingOldList = pins.load();
  // Lets the first request reach the back end and copy the list of two pins before the third is
  // sold.
  await vi.advanceTimersByTimeAsync(0);
  server.beforeListResponse = async () => {};
  server.sellPin();
  await pins.load();
  // The older list, without pin 703, arrives last and must not replace the newer one.
  oldResponse.resolve();
  await loadingOldList;
  expect(pins.list.map(({ number }) => number)).toEqual([701, 702, 703]);
});

it('a pin that the user has removed doesn’t return when an older response arrives late', async () => {
  const { pins, placed, server } = await openPins();
  const oldResponse = createDeferred();
  server.beforeListResponse = () => oldResponse.promise;
  const loadingOldList = pins.load();
  await vi.advanceTimersByTimeAsync(0);
  // Offline, the removal can't reach the server, so the delayed response still has the pin in
  // Hangzhou. The local change has to win.
  server.state = 'is offline';
  await pins.remove(placed);
  oldResponse.resolve();
  await loadingOldList;
  expect(placed).toMatchObject({ position: undefined, isOn: false });
});

it('a newly bought pin appears after a retry if the first request for the pins fails', async () => {
  const { services, pins, server } = await openPins();
  // `keepUpdated` returns the function that stops it, which runs when the test is over.
  onTestFinished(pins.keepUpdated());
  server.sellPin();
  server.state = 'is offline';
  // The higher count in the profile is what makes the client ask for the pins again.
  await services.currentUser.changeProfile({ shadowCount: 3 });
  await vi.advanceTimersByTimeAsync(2000);
  // A failed request keeps the two known pins in the list and only sets the flag.
  expect(pins).toMatchObject({ hasFailed: true, list: [{ number: 701 }, { number: 702 }] });
  server.state = 'works';
  await pins.load();
  expect(pins.hasFailed).toBe(false);
  expect(pins.list.map(({ number }) => number)).toEqual([701, 702, 703]);
});

it('a pin that is removed without a network disappears at once, and on the server later', async () => {
  // Presents the page as one that the user has just interacted with, until the test ends.
  vi.stubGlobal('navigator', { userActivation: { isActive: true } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const { pins, placed, server } = await openPins();
  overlay.closeToast();
  server.state = 'is offline';
  // `true` doesn't prove that the server knows of the removal: here the request is still waiting
  // for a network.
  expect(await pins.remove(placed)).toBe(true);
  await vi.advanceTimersByTimeAsync(1000);
  expect(placed.position).toBeUndefined();
  expect(overlay.toast).toBeUndefined();

  server.state = 'works';
  await vi.advanceTimersByTimeAsync(10_000);
  // Reads the data of the back end, because the client has shown the pin as removed all along.
  expect(server.placedPins).toEqual([]);
});

describe('the switch that shows or hides a map pin', () => {
  const HIDE_FIRST_PIN = { pin: 701, isOn: false };

  it('hides the pin from others as soon as the user turns the switch off', async () => {
    const { pins, placed, server } = await openPins();
    pins.setOn(placed, false);
    await vi.advanceTimersByTimeAsync(100);
    expect(server.switchRequests).toEqual([HIDE_FIRST_PIN]);
  });

  it('sends no request if the user quickly turns the switch on and off again', async () => {
    const { pins, placed, server } = await openPins();
    pins.setOn(placed, false);
    // Enough time for the first request to hide the pin, so the server already has the final state
    // when the user switches again.
    await vi.advanceTimersByTimeAsync(100);
    pins.setOn(placed, true);
    pins.setOn(placed, false);
    await vi.advanceTimersByTimeAsync(3000);
    // Turning the pin on and off again ends where the server already is, so nothing is left to
    // send.
    expect(server.switchRequests).toEqual([HIDE_FIRST_PIN]);
  });

  it('doesn’t bring back a pin that the user has removed from the map', async () => {
    const { pins, placed, server } = await openPins();
    pins.setOn(placed, false);
    // Leaves a request to turn the pin on pending, which the removal has to cancel. Otherwise it
    // would go out within the next 3 seconds.
    pins.setOn(placed, true);
    await pins.remove(placed);
    await vi.advanceTimersByTimeAsync(3000);
    expect(server.switchRequests).not.toContainEqual({ pin: 701, isOn: true });
    expect(placed.isOn).toBe(false);
  });

  it('changes only its own pin, not the user’s other pins', async () => {
    const { pins, placed, unplaced, server } = await openPins();
    await pins.remove(placed);
    // Removing and placing the first pin sends switch requests of its own, so the check below
    // looks at the last request alone.
    await pins.place(placed, shanghai);
    pins.setOn(unplaced, true);
    await vi.advanceTimersByTimeAsync(3000);
    expect(server.switchRequests.at(-1)).toEqual({ pin: 702, isOn: true });
    expect(placed.isOn).toBe(true);
  });
});
