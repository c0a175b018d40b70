import { createClient } from '@connectrpc/connect';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { gateway, newUser } from './support/backEnd';
import { drag, moveFingers } from './support/drag';
import { signedInPhone } from './support/signIn';

const soon = { timeout: 20_000 };

interface Place {
  latitude: number;
  longitude: number;
}

let places = 0;
/**
 * Somewhere in the desert, where nobody of another test is. Those whom the back end brings there stand alike all along
 * this latitude, and on nobody's marker.
 */
const somewhere = (): Place => ({ latitude: 39.36, longitude: 95 + places++ });

/** Somebody with a face who is seen at a place. */
async function neighbour(nickname: string, { latitude, longitude }: Place, height = 175) {
  const person = await newUser({ nickname });
  const user = createClient(User, gateway());
  const headers = { Authorization: `Bearer ${person.token}` };
  const face = { nickname, height, birthday: '1999-06-18', avatar: 'seed/photos/autumn-hills.jpg' };
  await user.updateInfo(face, { headers });
  await user.firstSyncUserInfo({ Lat: latitude, Lng: longitude }, { headers });
  return person;
}

type Account = Awaited<ReturnType<typeof newUser>>;

const phoneAt = (geolocation: Place, account: Account) =>
  signedInPhone({ geolocation, permissions: ['geolocation'] }, account);

async function openMap(page: Page) {
  await page.getByTestId('no_location').getByRole('button').tap();
  await page.getByTestId('permission_notice').getByRole('button').first().tap();
  await page.getByTestId('home_refresh').waitFor();
}

const markerOf = (page: Page, { userId }: Account) => page.getByTestId(`user_marker_${userId}`);

/** Twice half the screen. */
async function lookNorth(page: Page) {
  for (let n = 0; n < 2; n++) await drag(page, [180, 260], [180, 560], { rest: 120 });
}

it('a newcomer finds somebody on the map, visits him and comes back to the same view', async () => {
  const here = somewhere();
  const ben = await neighbour('阿本', { ...here, latitude: here.latitude + 0.01 });
  const { page } = await phoneAt(here, await newUser());
  await openMap(page);
  const marker = markerOf(page, ben);
  await marker.getByRole('button').tap({ trial: true });
  const start = await marker.boundingBox();
  // Two fingers right after a tap, one of them beside it: neither stays on the map, where the next one would zoom.
  const { x, y } = (await page.getByTestId('home_refresh').boundingBox())!;
  await page.touchscreen.tap(x + 18, y + 18);
  await moveFingers(
    page,
    () => [
      [100, 400],
      [x - 10, y + 18],
    ],
    { steps: 1 },
  );
  await drag(page, [100, 600], [170, 660], { rest: 120 });
  await page.getByTestId('home_refresh').and(page.locator('[aria-busy=false]')).waitFor(soon);
  const before = await marker.boundingBox();
  expect(Math.abs(before!.y - start!.y - 60)).toBeLessThan(10);
  // The white edge around his face is his, too.
  await marker.tap({ position: { x: 24, y: 5 } });
  await page.getByTestId('user_home').getByText('阿本').first().waitFor();
  await page.evaluate(() => history.back());
  await page.getByTestId('user_home').waitFor({ state: 'detached' });
  expect(await marker.boundingBox()).toEqual(before);
});

it('a filter holds on the map and in the list of people nearby, also after a new start', async () => {
  const here = somewhere();
  const [tall, small] = await Promise.all([
    neighbour('高个', { ...here, latitude: here.latitude + 0.01 }, 230),
    neighbour('小个', { ...here, latitude: here.latitude - 0.01 }, 150),
  ]);
  const { page, restart } = await phoneAt(here, await newUser());
  await openMap(page);
  await markerOf(page, small).waitFor(soon);
  await page.getByTestId('home_filter').tap();
  await page.getByRole('switch', { name: '筛选开关' }).tap();
  const [low, high] = await page.getByRole('slider', { name: '身高' }).all();
  const { x, y, width } = (await low!.boundingBox())!;
  const end = (await high!.boundingBox())!.x + width / 2;
  // A finger that stops the page, still on its way from a throw, comes down and leaves without a click.
  for (const type of ['pointerdown', 'pointerup'])
    await low!.dispatchEvent(type, { pointerId: 1, clientX: x + 100, clientY: y });
  expect(await low!.getAttribute('aria-valuenow')).toBe('120');
  // Brought onto the other handle, it can be taken back from there.
  await drag(page, [x + width / 2, y + 10], [end, y + 10]);
  await drag(page, [end, y + 10], [x + 250, y + 10]);
  // A mouse that comes over it with something else in hand moves nothing.
  const chosen = await low!.getAttribute('aria-valuenow');
  await page.mouse.move(x, y - 60);
  await page.mouse.down();
  await page.mouse.move(x + 50, y + 10);
  await page.mouse.up();
  expect(await low!.getAttribute('aria-valuenow')).toBe(chosen);
  // Browsers take a tap right after a drag as its end.
  await page.waitForTimeout(300);
  await page.getByText('保存').tap();
  await markerOf(page, small).waitFor({ state: 'detached' });
  await markerOf(page, tall).getByRole('button').tap({ trial: true });

  await restart();
  await page.getByTestId('home_near').tap();
  const people = page.getByTestId('near_user');
  await people.first().waitFor(soon);
  await expect.poll(() => people.count()).toBeLessThan(5);
  await page.getByTestId('home_map').tap();
  await markerOf(page, tall).waitFor(soon);
  expect(await markerOf(page, small).count()).toBe(0);
});

it('a pin is bought and placed, and another phone sees its owner there', async () => {
  const here = somewhere();
  const owner = await neighbour('阿远', here);
  const { page } = await phoneAt(here, owner);
  await openMap(page);
  await page.getByTestId('home_reset').and(page.locator('[aria-busy=false]')).waitFor(soon);
  await lookNorth(page);
  const offer = page.getByText('添加新线索');
  await offer.tap();
  await page.getByText('立即查看').tap();
  await page.getByRole('checkbox', { name: 'Quon增值服务条款' }).tap();
  await page.getByText('微信支付').tap();
  // At once it would be the second half of a double tap.
  await page.waitForTimeout(300);
  await page.getByText('立即支付').tap();
  await page.getByText('知道了').tap(soon);
  await page.getByText('立即设置').tap();
  await offer.tap();
  await page.getByTestId(/^shadow_marker_/).waitFor(soon);

  // Half a screen is some five kilometres.
  const there = { ...here, latitude: here.latitude + 0.08 };
  const other = await phoneAt(there, await newUser());
  await openMap(other.page);
  await markerOf(other.page, owner).waitFor(soon);

  await page.getByTestId('home_shadow').tap();
  await page.getByText('移除Quon线索').tap();
  await page.getByText('确认').tap();
  await page.getByText('Quon线索未开启').first().waitFor();
});
