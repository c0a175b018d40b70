/*
 * Runs the real controller against a test app whose back end accepts the report, and watches the
 * stored draft appear and then disappear.
 */
import { expect, it, vi } from 'vitest';
import { Club } from '@/api/schema/gen/club/v1/club_pb';
import { openController } from '@/app/navigation/testPage';
import { startTestApp } from '@/test/startTestApp';
import { PlaceReportController } from './PlaceReportController';

it('the text of a report about a place is deleted from the phone when the report is sent', async () => {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7 } },
    backEnd: (router) => router.service(Club, { feedbackClub: () => ({}) }),
  });
  // The key consists of the user id 7, the kind of draft and the place id 5, so it must match the
  // ids used in this test.
  const storedText = () => services.cache.readMap('7_report_text_club_5');
  const onSubmitted = vi.fn();
  const place = { id: 5, name: '湖边' };
  const page = openController(() => new PlaceReportController(services, place, onSubmitted));
  page.controller.chooseIssue('placeIssueClosed');
  page.controller.setDetails('关门了');
  // The draft is saved with a delay. Without this wait, the later check could pass because nothing
  // had ever been stored.
  await vi.waitFor(async () => expect(await storedText()).toBeDefined());

  await page.controller.submit();

  expect(onSubmitted).toHaveBeenCalledOnce();
  await vi.waitFor(async () => expect(await storedText()).toBeUndefined());
  page.end();
});
