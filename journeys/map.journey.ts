import { createClient } from '@connectrpc/connect';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import zh from '@/app/texts/zh.json';
import { gateway, newUser } from './support/backEnd';
import { drag, moveFingers } from './support/drag';
import { longTimeout } from './support/longTimeout';
import { signedInPhone } from './support/signIn';

interface Position {
  latitude: number;
  longitude: number;
}

let positionCount = 0;
/**
 * Returns a position in the desert, far from those of the other tests. At this latitude, the people whom the
 * back end adds around each user don't cover the markers of the test.
 */
const nextPosition = (): Position => ({ latitude: 39.36, longitude: 95 + positionCount++ });

/** Creates a user with an avatar, whom others see at this position. */
async function createNeighbor(nickname: string, { latitude, longitude }: Position, height = 175) {
  const person = await newUser({ nickname });
  const user = createClient(User, gateway());
  const headers = { Authorization: `Bearer ${person.token}` };
  const profile = { nickname, height, birthday: '1999-06-18', avatar: 'seed/photos/autumn-hills.jpg' };
  await user.updateInfo(profile, { headers });
  await user.firstSyncUserInfo({ Lat: latitude, Lng: longitude }, { headers });
  return person;
}

type Account = Awaited<ReturnType<typeof newUser>>;

const phoneAt = (geolocation: Position, account: Account) =>
  signedInPhone({ geolocation, permissions: ['geolocation'] }, account);

async function openMap(page: Page) {
  await page.getByTestId('no_location').getByRole('button').tap();
  await page.getByTestId('permission_notice').getByRole('button').first().tap();
  await page.getByTestId('home_refresh').waitFor();
}

const waitUntilLoaded = (page: Page) =>
  page.getByTestId('home_refresh').and(page.locator('[aria-busy=false]')).waitFor(longTimeout);

const markerOf = (page: Page, { userId }: Account) => page.getByTestId(`user_marker_${userId}`);

/** Moves the map by almost a whole screen. */
async function moveMapNorth(page: Page) {
  for (let n = 0; n < 2; n++) await drag(page, [180, 260], [180, 560], { restMs: 120 });
}

it('the map shows the same area after the user has opened a profile and returned', async () => {
  const here = nextPosition();
  const ben = await createNeighbor('阿本', { ...here, latitude: here.latitude + 0.01 });
  const { page } = await phoneAt(here, await newUser());
  await openMap(page);
  const marker = markerOf(page, ben);
  await marker.getByRole('button').tap({ trial: true });
  await drag(page, [100, 600], [170, 660], { restMs: 120 });
  await waitUntilLoaded(page);
  const before = await marker.boundingBox();
  // The white border around the avatar can be tapped as well.
  await marker.tap({ position: { x: 24, y: 5 } });
  await page.getByTestId('user_home').getByText('阿本').first().waitFor();
  await page.evaluate(() => history.back());
  await page.getByTestId('user_home').waitFor({ state: 'detached' });
  expect(await marker.boundingBox()).toEqual(before);
});

it('dragging with one finger moves the map, even right after a touch with two fingers', async () => {
  const here = nextPosition();
  const ben = await createNeighbor('阿本', { ...here, latitude: here.latitude + 0.01 });
  const { page } = await phoneAt(here, await newUser());
  await openMap(page);
  const marker = markerOf(page, ben);
  await marker.getByRole('button').tap({ trial: true });
  const start = await marker.boundingBox();
  const { x, y } = (await page.getByTestId('home_refresh').boundingBox())!;
  await page.touchscreen.tap(x + 18, y + 18);
  const twoFingers = [
    [100, 400],
    [x - 10, y + 18],
  ] as const;
  await moveFingers(page, () => [...twoFingers], { steps: 1 });
  // If the map still counted one of the two earlier touches, this drag would zoom it.
  await drag(page, [100, 600], [170, 660], { restMs: 120 });
  await waitUntilLoaded(page);
  const end = await marker.boundingBox();
  expect(Math.abs(end!.y - start!.y - 60)).toBeLessThan(10);
});

/**
 * Opens the filter from the map and turns it on. Returns the lower handle of the height range, and the
 * positions of both handles: `lowX` and `highX` are their centers.
 */
async function openFilter(page: Page) {
  await page.getByTestId('home_filter').tap();
  await page.getByRole('switch', { name: zh.filterToggle }).tap();
  const [low, high] = await page.getByRole('slider', { name: zh.height }).all();
  const lowBox = (await low!.boundingBox())!;
  const highBox = (await high!.boundingBox())!;
  const center = lowBox.width / 2;
  return { low: low!, lowX: lowBox.x + center, highX: highBox.x + center, y: lowBox.y + lowBox.height / 2 };
}

it('the height slider in the filter moves only when the user drags a handle', async () => {
  const { page } = await phoneAt(nextPosition(), await newUser());
  await openMap(page);
  const { low, lowX, y } = await openFilter(page);
  // Simulate a touch that only stops a scrolling page: the browser sends no click after it.
  for (const type of ['pointerdown', 'pointerup'])
    await low.dispatchEvent(type, { pointerId: 1, clientX: lowX + 100, clientY: y });
  expect(await low.getAttribute('aria-valuenow')).toBe('120');

  // A mouse drag that starts above the handle doesn't move it.
  await page.mouse.move(lowX, y - 70);
  await page.mouse.down();
  await page.mouse.move(lowX + 50, y);
  await page.mouse.up();
  expect(await low.getAttribute('aria-valuenow')).toBe('120');
});

it('the End key moves a handle of the height slider instead of scrolling the filter', async () => {
  const { page } = await phoneAt(nextPosition(), await newUser());
  await openMap(page);
  const { low } = await openFilter(page);
  await low.press('End');
  expect(await low.getAttribute('aria-valuenow')).toBe('240');
});

it('the filter for people applies to the map and the nearby list, even after a restart', async () => {
  const here = nextPosition();
  const [tall, short] = await Promise.all([
    createNeighbor('高个', { ...here, latitude: here.latitude + 0.01 }, 230),
    createNeighbor('小个', { ...here, latitude: here.latitude - 0.01 }, 150),
  ]);
  const { page, restart } = await phoneAt(here, await newUser());
  await openMap(page);
  await markerOf(page, short).waitFor(longTimeout);
  const { lowX, highX, y } = await openFilter(page);
  // When both handles are at the same position, the user can still drag them apart.
  await drag(page, [lowX, y], [highX, y]);
  await drag(page, [highX, y], [lowX + 240, y]);
  // Wait, because browsers ignore a tap right after a drag.
  await page.waitForTimeout(300);
  await page.getByText(zh.save).tap();
  await markerOf(page, short).waitFor({ state: 'detached' });
  await markerOf(page, tall).getByRole('button').tap({ trial: true });

  await restart();
  await page.getByTestId('home_near').tap();
  const people = page.getByTestId('near_user');
  await people.first().waitFor(longTimeout);
  // Without the filter, the list would also contain the 14 demo users around this user.
  await expect.poll(() => people.count()).toBeLessThan(5);
  await page.getByTestId('home_map').tap();
  await markerOf(page, tall).waitFor(longTimeout);
  expect(await markerOf(page, short).count()).toBe(0);
});

it('the user can hide either the people or the places on the map, but not both', async () => {
  const here = nextPosition();
  const ben = await createNeighbor('阿本', { ...here, latitude: here.latitude + 0.01 });
  const { page } = await phoneAt(here, await newUser());
  await openMap(page);
  await markerOf(page, ben).waitFor(longTimeout);
  const menuButton = page.getByTestId('home_select');
  const people = page.getByRole('checkbox', { name: zh.users });
  await menuButton.tap();
  await people.tap();
  await markerOf(page, ben).waitFor({ state: 'detached' });
  await page.getByRole('checkbox', { name: zh.places }).tap();
  await page.getByText(zh.keepOneCategory).waitFor();

  // A tap on the map closes the menu.
  await page.touchscreen.tap(100, 600);
  const closedMenu = page.locator('[inert] > [role=checkbox]').first();
  await closedMenu.waitFor({ state: 'attached' });

  // The Escape key also closes the menu.
  await menuButton.tap();
  await closedMenu.waitFor({ state: 'detached' });
  await page.keyboard.press('Escape');
  await closedMenu.waitFor({ state: 'attached' });
});

it('a user can buy a pin that shows them at a second place on the map, and remove the pin', async () => {
  const here = nextPosition();
  const owner = await createNeighbor('阿远', here);
  const { page } = await phoneAt(here, owner);
  await openMap(page);
  await page.getByTestId('home_reset').and(page.locator('[aria-busy=false]')).waitFor(longTimeout);
  await moveMapNorth(page);
  const addPin = page.getByText(zh.pinAdd);
  await addPin.tap();
  await page.getByText(zh.pinOfferView).tap();
  await page.getByRole('checkbox', { name: zh.valueAddedTerms }).tap();
  await page.getByText(zh.payWithWechat).tap();
  // Without a pause, the browser would take both taps for a double tap.
  await page.waitForTimeout(300);
  const payNow = page.getByTestId('vendor_screen').getByText('立即支付');
  await payNow.tap();
  await page.getByText(zh.gotIt).tap(longTimeout);
  await page.getByText(zh.pinSetUpNow).tap();
  await addPin.tap();
  await page.getByTestId(/^shadow_marker_/).waitFor(longTimeout);

  // The other user is close enough to see the pin (an extra map position), but not the owner's own marker.
  const nearPin = { ...here, latitude: here.latitude + 0.08 };
  const other = await phoneAt(nearPin, await newUser());
  await openMap(other.page);
  await markerOf(other.page, owner).waitFor(longTimeout);

  await page.getByTestId('home_shadow').tap();
  await page.getByText(zh.pinRemove).tap();
  await page.getByText(zh.confirm).tap();
  await page.getByText(zh.pinIsOff).first().waitFor();
});
