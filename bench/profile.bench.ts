/*
 * Measures work with profiles on one shared page: saving an avatar, opening profiles and the list
 * of countries, and scrolling posts and pickers. The order of the steps matters, because each
 * helper expects the page that the previous one left behind. The helpers that open other users'
 * profiles start from the posts tab and go back to it, whereas `timeRegionOpenings` leaves the
 * profile editor open for the two picker scrolls. Repeated openings and frame durations are
 * reduced to medians, while the avatar is saved only once.
 */
import type { Page } from 'playwright-core';
import type { Measurement } from '../scripts/bench';
import { startTestServers } from '../scripts/testServers';
import { CPU_SLOWDOWN, letPageSettle, slowDownCpu } from './cpu';
import { median } from './median';
import { TAP } from './openApp';
import { openPostsTab } from './openPostsTab';
import { timeScroll } from './timeScroll';
import { timeUntilShown } from './timeUntilShown';

/**
 * With seven rounds, the median is the fourth shortest time. `timeProfileOpenings` also needs this
 * many avatars in the list of posts.
 */
const ROUNDS = 7;
const FRAMES = 300;

export const name = `Profiles (CPU ${CPU_SLOWDOWN} times slower)`;

export async function measure(): Promise<Measurement[]> {
  const servers = await startTestServers();
  const page = await openPostsTab(servers);
  await letPageSettle(page, 2000);
  // Must come before `slowDownCpu`, since the label of this result promises a normal CPU.
  const avatarTime = await timeAvatarChange(page);
  await slowDownCpu(page);
  const profileTimes = await timeProfileOpenings(page);
  const postFrames = await timePostScroll(page);
  const regionTimes = await timeRegionOpenings(page);
  // The profile editor is still open.
  const countryFrames = await timePickerScroll(page, 'Live in', 'choose_region');
  // Works without reopening the editor, because `timePickerScroll` closes just the picker.
  const languageFrames = await timePickerScroll(page, 'I Speak', 'language_picker');
  return [
    {
      what: 'from a tap on "Save" to the new avatar (normal CPU)',
      value: avatarTime,
      unit: 'ms',
      limit: 2000,
    },
    {
      what: 'from a tap on an avatar to the name on the profile',
      value: median(profileTimes),
      unit: 'ms',
      limit: 100,
    },
    { what: 'from a tap on "Live in" to the countries', value: median(regionTimes), unit: 'ms', limit: 150 },
    medianFrame('the user’s posts', postFrames),
    medianFrame('countries', countryFrames),
    medianFrame('languages', languageFrames),
  ];
}

/**
 * Gives the three scroll results the same unit and limit, so that they stay comparable.
 */
const medianFrame = (list: string, frames: number[]): Measurement => ({
  what: `median frame while scrolling ${list}`,
  value: median(frames),
  unit: 'ms',
  limit: 17,
});

/** Chooses and crops a new avatar. Returns how long the editor then takes to save it. */
async function timeAvatarChange(page: Page): Promise<number> {
  await openProfileEditor(page);
  const editor = page.getByTestId('edit_profile');
  await editor.getByRole('button', { name: 'Avatar Photo' }).click(TAP);
  await page.getByTestId('photo_source').getByText('Choose from Album').click(TAP);
  // Not awaited yet: the listener must exist before the click that opens the file chooser, or the
  // event could be missed.
  const chooser = page.waitForEvent('filechooser');
  await page.getByTestId('permission_notice').getByRole('button').first().click(TAP);
  await (await chooser).setFiles('backend/seed/faces/leo.jpg');
  const crop = page.getByTestId('crop');
  await crop.locator('img').waitFor();
  await letPageSettle(page, 1000);
  await crop.getByText('OK', { exact: true }).click(TAP);
  // The clock starts after the crop page is gone, so the time covers saving but not cropping.
  await crop.waitFor({ state: 'detached' });
  // This clock runs in Node, so the result includes the 60 ms that the tap itself lasts and the
  // overhead of Playwright's calls.
  const start = Date.now();
  await editor.getByText('Save').click(TAP);
  await editor.waitFor({ state: 'detached' });
  return Date.now() - start;
}

/** Opens a different profile each time, so that the profile isn't cached yet. */
async function timeProfileOpenings(page: Page): Promise<number[]> {
  const faces = page.locator('[data-testid^=fall_post_] button[aria-label="Avatar Photo"]');
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // The locator is resolved again at each click, so `nth(round)` counts through the avatars that
    // the list shows at that moment.
    times.push(
      await timeUntilShown(page, '[data-testid=user_home] h1 span', () => faces.nth(round).click(TAP)),
    );
    await letPageSettle(page, 1500);
    await page.goBack();
    // If the old profile were still in the DOM, its name could match the selector in the next
    // round and end the measurement too early.
    await page.getByTestId('user_home').waitFor({ state: 'detached' });
  }
  return times;
}

/** Measures the duration of each frame while the posts of a profile scroll. */
async function timePostScroll(page: Page): Promise<number[]> {
  // This profile was already opened in the first round of `timeProfileOpenings`. That does no
  // harm, since only the scrolling is measured here.
  await page.locator('[data-testid^=fall_post_] button[aria-label="Avatar Photo"]').first().click(TAP);
  await page.getByTestId('his_posts').click(TAP);
  const posts = page.getByTestId('user_post');
  await posts.locator('[data-testid^=list_post_]').first().waitFor();
  const frames = await timeScroll(posts.locator('[data-scroller]').first(), FRAMES);
  // Closes the pages from top to bottom: first the list of posts, then the profile that opened it.
  for (const name of ['user_post', 'user_home']) {
    await page.goBack();
    await page.getByTestId(name).waitFor({ state: 'detached' });
  }
  return frames;
}

/** Measures the duration of each frame while a picker scrolls. The profile editor must be open. */
async function timePickerScroll(page: Page, field: string, picker: string): Promise<number[]> {
  // `field` is the English label of the button, which works because `openPostsTab` sets the phone
  // to English.
  await page.getByTestId('edit_profile').getByRole('button', { name: field }).click(TAP);
  const frames = await timeScroll(page.getByTestId(picker).locator('[data-scroller]'), FRAMES);
  await page.goBack();
  await page.getByTestId(picker).waitFor({ state: 'detached' });
  return frames;
}

async function openProfileEditor(page: Page): Promise<void> {
  // Going by the hash opens the editor from whichever page is showing, without a way through the
  // tabs.
  await page.evaluate(() => {
    location.hash = '/me_edit_profile';
  });
  await page.getByTestId('edit_profile').waitFor();
}

/** Opens the profile editor, and measures how long its list of countries takes to appear. */
async function timeRegionOpenings(page: Page): Promise<number[]> {
  await openProfileEditor(page);
  const row = page.getByTestId('edit_profile').getByRole('button', { name: 'Live in' });
  await row.waitFor();
  // Lets the work of opening the editor finish, so that it doesn't count towards the first round.
  await letPageSettle(page, 3000);
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Waits for an element inside the picker rather than for the picker itself, so an empty page
    // doesn't end the measurement.
    times.push(await timeUntilShown(page, '[data-testid=choose_region] [data-letter]', () => row.click(TAP)));
    await letPageSettle(page, 1000);
    await page.goBack();
    await page.getByTestId('choose_region').waitFor({ state: 'detached' });
  }
  // The last `goBack` closed the picker only. The editor stays open, as `timePickerScroll`
  // requires.
  return times;
}
