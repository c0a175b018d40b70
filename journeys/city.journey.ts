import type { Locator, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import zh from '@/app/texts/zh.json';
import { control, fetchControlList, newUser } from './support/backEnd';
import { drag } from './support/drag';
import { expectVisible } from './support/expectVisible';
import { longTimeout } from './support/longTimeout';
import { openLink } from './support/openLink';
import { signedInPhone } from './support/signIn';

const photo = (name: string) => `backend/seed/photos/${name}.jpg`;

async function openCity(page: Page) {
  await page.getByTestId('tab_near').tap();
  const notice = page.getByTestId('permission_notice');
  const city = page.getByTestId('nearby_main');
  await notice.or(city.getByTestId('city')).first().waitFor(longTimeout);
  if (await notice.isVisible()) await notice.getByRole('button').first().tap();
  // The "more" button of each row appears together with its items.
  for (const strip of ['club_list', 'user_list']) await city.getByTestId(strip).waitFor(longTimeout);
  return city;
}

/** The City tab shows a row of places above a row of people. Each has a button that opens the whole list. */
function moreButtons(city: Locator) {
  const buttons = city.getByRole('button', { name: zh.more });
  return { places: buttons.first(), people: buttons.nth(1) };
}

async function openNearbyPlaces(page: Page) {
  const city = await openCity(page);
  await moreButtons(city).places.tap();
}

const phoneAt = async (latitude: number, longitude: number) =>
  signedInPhone({ geolocation: { latitude, longitude }, permissions: ['geolocation'] }, await newUser());

/** Selects a picture and confirms the crop. The first time, the app also explains the permission. */
async function choosePicture(page: Page, box: string, file: string) {
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: box, exact: true }).tap();
  const notice = page.getByTestId('permission_notice');
  await Promise.race([chooser, notice.waitFor()]);
  if (await notice.isVisible()) await notice.getByRole('button').first().tap();
  await (await chooser).setFiles(file);
  await page.getByTestId('crop').getByText(zh.ok).tap();
  await page.getByTestId('crop').waitFor({ state: 'detached' });
}

async function openPlaceForm(page: Page) {
  await openNearbyPlaces(page);
  const guide = page.getByTestId('guide_create');
  const create = page.getByText(zh.createPlace);
  await create.waitFor();
  if (await guide.isVisible()) await guide.getByRole('button').tap();
  await create.tap();
  return page.getByTestId('club_create');
}

/** A random position, so that the new place is the nearest one and the first in the list. */
const nearHangzhou = () => [30.1 + Math.random() / 10, 120 + Math.random() / 10] as const;

it('the back button closes the guide on the page with nearby places, but not the page', async () => {
  const { page } = await phoneAt(...nearHangzhou());
  await openNearbyPlaces(page);
  const guide = page.getByTestId('guide_create');
  await guide.waitFor();
  await page.goBack();
  await guide.waitFor({ state: 'detached' });
  expect(await page.getByTestId('club_list_page').isVisible()).toBe(true);
});

it('a place without a description has no empty section for it', async () => {
  // Far from all other users, the simulated back end creates places without descriptions.
  const { page } = await phoneAt(44.6, 86.1);
  const city = await openCity(page);
  await city.getByTestId('club_list').getByText('早起步道').tap();
  const place = page.getByTestId('club_index');
  await place.getByText(zh.checkInInvitation).waitFor();
  expect(await place.getByText(zh.placeDescription).count()).toBe(0);
});

it('the form for a new place keeps the user’s input when the app restarts', async () => {
  const { page, restart } = await phoneAt(...nearHangzhou());
  const form = await openPlaceForm(page);
  await form.getByTestId('place_name').fill('河谷酒馆');
  await choosePicture(page, 'LOGO', photo('autumn-hills'));
  await form.getByRole('button', { name: zh.deleteIt }).waitFor();
  await form.getByRole('button', { name: zh.back }).tap();
  await restart();

  await openPlaceForm(page);
  await expect.poll(() => form.getByTestId('place_name').inputValue()).toBe('河谷酒馆');
  await form.locator('img[src^="blob:"]').waitFor();
  await form.getByText(zh.placeSubmit).tap();
  await page.getByText(zh.placeTypeHint).last().waitFor();
});

it('the place search and its confirm button stay visible when the keyboard opens', async () => {
  const { page } = await phoneAt(...nearHangzhou());
  const form = await openPlaceForm(page);
  await form.getByRole('button', { name: zh.placeLocationHint }).tap();
  const search = page.getByTestId('place_search');
  const confirm = page.getByTestId('map_chooser').getByText(zh.ok);
  // Browsers scroll a field into view when the keyboard opens, even while the panel is still moving up.
  await search.evaluate((field) => field.scrollIntoView());
  await expectVisible(confirm);
  await search.tap();
  // Simulate a keyboard that covers the lower part of the screen.
  await page.setViewportSize({ width: 375, height: 470 });
  await expectVisible(search);
  await expectVisible(confirm);
});

const newPlaceName = () => `河谷酒馆${Date.now() % 100_000}`;

/** Creates a place with a long address. It appears in lists once it is approved. */
async function createPlace(page: Page, name: string) {
  const form = await openPlaceForm(page);
  await form.getByText(zh.placeTypeHint).tap();
  await page.getByTestId('choose_type').getByText(zh.placeTypeBar).tap();
  await form.getByTestId('place_name').fill(name);
  await choosePicture(page, 'LOGO', photo('autumn-hills'));
  await form.getByPlaceholder(zh.placeDescriptionHint).fill('一条河，六张桌子。');
  await form.getByRole('button', { name: zh.placeLocationHint }).tap();
  await page.getByTestId('map_chooser').getByText(zh.ok).tap();
  const address = form.getByRole('textbox', { name: zh.placeLocation });
  await address.fill('上海市静安区南京西路街道愚园路 68 号，河边第一座桥下的 5 号院');
  await form.getByText(zh.placeSubmit).tap();
  await page.getByTestId('club_submitted').waitFor(longTimeout);
}

/** Returns the id of the place. */
async function approvePlace(name: string) {
  /** Each string contains the id and the name of a place. */
  const places: string[] = await fetchControlList('places');
  const id = Number.parseInt(places.find((place) => place.endsWith(` ${name}`))!, 10);
  await control('review', { kind: 'place', id, approved: true });
  return id;
}

it('once a new place is approved, users can find the place and post there', async () => {
  const { page } = await phoneAt(...nearHangzhou());
  const name = newPlaceName();
  await createPlace(page, name);
  await approvePlace(name);
  await page.getByText(zh.back).tap();
  const list = page.getByTestId('club_list_page');
  await list.getByRole('button', { name: zh.back }).tap();
  await list.waitFor({ state: 'detached' });
  // Pull down to refresh the City tab.
  await drag(page, [180, 300], [180, 600]);
  await page.getByTestId('club_list').getByText(name).tap(longTimeout);

  await page.getByText(zh.checkInInvitation).tap();
  const publish = page.getByTestId('publish');
  await publish.getByTestId('publish_text').tap();
  await page.keyboard.type('第一个来的人');
  await publish.getByRole('button', { name: zh.publish }).tap();
  await page.getByTestId('club_index').getByText('第一个来的人').waitFor(longTimeout);
});

it('a long address doesn’t push the time and the distance out of a row in the visit history', async () => {
  const { page } = await phoneAt(...nearHangzhou());
  const name = newPlaceName();
  await createPlace(page, name);
  await openLink(page, `quonapp://club?id=${await approvePlace(name)}`);
  await page.getByTestId('club_index').getByText(name).first().waitFor(longTimeout);
  await openLink(page, '/me_foot_history');
  await page.getByRole('tab', { name: zh.places }).tap();
  const facts = page.getByTestId('visited_place').locator('small');
  await expectVisible(facts.first());
  await expectVisible(facts.last());
});

it('a restart resets the City tab from a chosen region to the region where the user is', async () => {
  const { page, restart } = await phoneAt(30.27, 120.15);
  const city = await openCity(page);
  const regionButton = (name: string) => city.getByRole('button', { name, exact: true });
  await regionButton('浙江').tap();
  const switcher = page.getByTestId('change_city');
  await switcher.getByRole('textbox').fill('sh');
  await switcher.getByRole('button', { name: '上海' }).tap();
  await regionButton('上海').waitFor();
  // Enough demo users live in Shanghai that somebody is always online there.
  await city.getByTestId('user_list').getByRole('button').first().waitFor(longTimeout);
  await page.getByTestId('tab_post').tap();
  await page.getByTestId('tab_near').tap();
  await regionButton('上海').waitFor();
  await restart();
  await openCity(page);
  await regionButton('浙江').waitFor();
});

it('the user lists in the City tab and the Map tab share the same filter', async () => {
  const { page } = await phoneAt(30.27, 120.15);
  const city = await openCity(page);
  await moreButtons(city).people.tap();
  const users = page.getByTestId('nearby_users');
  await users.getByTestId('near_user').first().waitFor(longTimeout);
  await users.getByRole('button', { name: zh.filters }).first().tap();
  await users.getByText(zh.off).tap();
  await page.getByRole('switch', { name: zh.filterToggle }).tap();
  // Drag the minimum height to the end of the slider. Nobody is that tall.
  const { x, y, width } = (await page.getByRole('slider', { name: zh.height }).first().boundingBox())!;
  await drag(page, [x + width / 2, y + 10], [x + 350, y + 10]);
  // Browsers ignore a touch right after a drag, so this is a mouse click.
  await page.getByText(zh.save).click();
  await users.getByTestId('empty_placeholder').waitFor(longTimeout);

  await users.getByRole('button', { name: zh.back }).tap();
  await page.getByTestId('tab_map').tap();
  await page.getByTestId('home_near').tap();
  await page.getByTestId('near').getByTestId('empty_placeholder').waitFor(longTimeout);
});
