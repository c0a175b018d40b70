/*
 * Tests the forms that add and edit a place through their page controllers, on a test app with a
 * fake back end. Image uploads and the map are mocked, while the drafts and picture files go
 * through the app's own services. Most tests open a page, edit its form, leave and open it again,
 * to see what survives a visit. `startPhone` has to come first, since its services carry the draft
 * from one visit to the next.
 */
import type { MessageInitShape } from '@bufbuild/protobuf';
import { Code, ConnectError } from '@connectrpc/connect';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import {
  type ApplyClubReq,
  Club,
  type GetClubDetailReplySchema,
  PlaceCategory,
  type UpdateClubReq,
} from '@/api/schema/gen/club/v1/club_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { openController } from '@/app/navigation/testPage';
import type { Services } from '@/app/services';
import { uploadImage } from '@/media/upload/uploadImage';
import { startTestApp } from '@/start/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { PlaceCreateController } from './PlaceCreateController';
import { PlaceEditController } from './PlaceEditController';

// Vitest moves these calls above the imports, so the controllers already load the mocked modules.
vi.mock('@/media/upload/uploadImage', () => ({ uploadImage: vi.fn() }));
vi.mock('@/app/navigation/openNamedRoute', () => ({ openNamedRoute: vi.fn() }));

/**
 * Waits in real time for work that nothing here can await, such as restoring a draft. It would
 * hang under a faked `setTimeout`.
 */
const soon = () => new Promise((resolve) => setTimeout(resolve, 20));
const toast = () => overlay.toast?.text;

beforeEach(() => {
  // Builds the server path from the file's content: a file containing "cover" becomes
  // `quon-audit-test/li/cover`. The expected requests rely on this.
  vi.mocked(uploadImage).mockImplementation(async (file) => `quon-audit-test/li/${await file.text()}`);
});

async function startPhone() {
  const sent: (ApplyClubReq | UpdateClubReq)[] = [];
  let refuses = false;
  const receive = (request: ApplyClubReq | UpdateClubReq) => {
    // Thrown before the push, so `sent` contains only accepted requests.
    if (refuses) throw new ConnectError('名称已存在', Code.InvalidArgument);
    sent.push(request);
    return {};
  };
  let answer!: (detail: MessageInitShape<typeof GetClubDetailReplySchema>) => void;
  // The executor runs at once, so `answer` is set before `startPhone` returns it. Until a test
  // calls it, requests for the details stay pending.
  const detail = new Promise<Parameters<typeof answer>[0]>((resolve) => (answer = resolve));
  const { services } = await startTestApp({
    preferences: { token: crypto.randomUUID() },
    backEnd: (router) =>
      router.service(Club, { applyClub: receive, updateClub: receive, getClubDetail: () => detail }),
  });
  const refuse = (next: boolean) => {
    refuses = next;
  };
  return { services, sent, refuse, answer };
}

/** Opens the page for a new place, which restores the draft. */
async function openForm(services: Services) {
  const { controller: page, end } = openController(() => new PlaceCreateController(services));
  await soon();
  // Waits after ending the visit, so that the next one finds what this one has saved.
  const leave = async () => {
    end();
    await soon();
  };
  return { page, form: page.form, leave };
}

/**
 * The name becomes the file's content, from which the mocked upload derives the server path.
 */
const addPicture = async (services: Services, name: string) =>
  (await services.device.files.add(new Blob([name]))).path;

const bar = {
  placeCategory: PlaceCategory.BAR,
  name: '月下酒窖',
  description: '四十个座位',
  locationAddress: '梧桐里23号',
  lat: 30.2,
  lng: 120.1,
};

it('keeps the draft of a new place with its pictures until the server has accepted it', async () => {
  const { services, sent, refuse } = await startPhone();
  const first = await openForm(services);
  const [logoUrl, coverUrl] = [await addPicture(services, 'logo'), await addPicture(services, 'cover')];
  first.form.change({ ...bar, logoUrl, coverUrl });
  first.form.addContact();
  // Fills the second contact and leaves the first untouched. The request at the end must contain
  // only the filled one.
  first.form.changeContact(1, { type: '小红书', id: 'moon_cellar' });
  await first.leave();
  // This visit ends before the draft is restored. It mustn't delete the draft.
  openController(() => new PlaceCreateController(services)).end();

  const { page, form, leave } = await openForm(services);
  expect(form.place).toMatchObject({ ...bar, logoUrl, coverUrl });
  // If one of the pictures can't be uploaded, the place isn't sent.
  vi.mocked(uploadImage).mockImplementationOnce(async () => 'quon-audit-test/li/logo');
  // The logo is uploaded and its path remembered, but the cover fails, so the submission stops
  // before the server is asked.
  vi.mocked(uploadImage).mockRejectedValueOnce(new Error('The network failed'));
  await page.submit();
  expect([sent.length, toast()]).toEqual([0, '提交失败，请重试']);
  refuse(true);
  // Only the cover is uploaded now, which is the third and last upload. The server then refuses
  // the place, so the draft must survive.
  await page.submit();
  expect([page.form.isSent, sent.length]).toEqual([false, 0]);
  refuse(false);
  await leave();
  // The restored draft brings both server paths along, so this submission uploads nothing.
  const last = await openForm(services);
  await last.page.submit();
  expect(last.page.form.isSent).toBe(true);
  expect(sent).toMatchObject([
    {
      ...bar,
      logoUrl: 'quon-audit-test/li/logo',
      coverUrl: 'quon-audit-test/li/cover',
      contactExtra: [{ type: '小红书', id: 'moon_cellar' }],
    },
  ]);
  // Uploaded pictures aren't uploaded again, even on another visit.
  expect(uploadImage).toHaveBeenCalledTimes(3);
  // Once the place is accepted, both the draft and the local picture files are gone.
  expect((await openForm(services)).form.draft).toBeUndefined();
  expect(await services.device.files.find(logoUrl)).toBeUndefined();
});

it('asks for another logo when the file of the restored draft is gone', async () => {
  const { services } = await startPhone();
  const first = await openForm(services);
  const logoUrl = await addPicture(services, 'logo');
  first.form.change({ ...bar, logoUrl });
  await first.leave();
  // Removed between the visits, so that restoring the draft finds a path without a file and drops
  // the logo.
  await services.device.files.remove(logoUrl);
  const { page, form } = await openForm(services);
  expect(form.missing).toBe('placeLogoMissing');
  await page.submit();
  expect(toast()).toBe('请上传地点图标');
});

it('opens the map while the phone is still being located, but not if the user has denied the permission', async () => {
  const { services } = await startPhone();
  await services.store.setBool('permission_location', true);
  Object.assign(services.device.positioning, { isAllowed: async () => false });
  const { form } = await openForm(services);
  // Forgets calls from earlier tests, because the calls are compared and counted below.
  vi.mocked(openNamedRoute).mockClear();
  await form.pickLocation();
  expect([toast(), vi.mocked(openNamedRoute).mock.calls]).toEqual(['请开启定位权限', []]);
  // Faked only now, because `openForm` waits with a real timer. This lets the time limit for
  // locating pass without a real delay.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  // Replaced by the real resolver as soon as the app asks for the permission.
  let allow = (_isAllowed: boolean) => {};
  const isAllowed = () => new Promise<boolean>((resolve) => (allow = resolve));
  // `locate` never settles, so the position stays unknown for the rest of the test.
  Object.assign(services.device.positioning, { isAllowed, locate: () => new Promise(() => {}) });
  const pickSlowly = async () => {
    const picking = form.pickLocation();
    // The time has to advance before `picking` is awaited, otherwise the wait for the position
    // would never end.
    await vi.advanceTimersByTimeAsync(2000);
    await picking;
  };
  // The permission question is still open here, which is enough to show the map. After
  // `allow(true)`, the permission is granted but the position is still missing, and the map opens
  // again.
  await pickSlowly();
  allow(true);
  await pickSlowly();
  expect(openNamedRoute).toHaveBeenCalledTimes(2);
});

it('restores unsaved edits of a place, and sends only new pictures', async () => {
  const { services, sent, answer } = await startPhone();
  const place = {
    ...bar,
    clubId: 7,
    status: 2,
    distance: '',
    contactPhone: '0571-8801',
    contactWechat: '',
    contactExtra: [
      { type: '', id: 'no platform' },
      { type: '微博', id: 'moon' },
    ],
    logoUrl: 'https://img.example/logo.jpg',
    coverUrl: 'https://img.example/cover.jpg',
  };
  // Answered up front, so that saving doesn't have to wait for the latest version.
  answer(place);
  const leave = vi.fn();
  const open = () => openController(() => new PlaceEditController(services, place as never, false, leave));
  const first = open();
  await soon();
  // Saving an unchanged form sends nothing.
  await first.controller.save();
  expect([first.controller.form.isChanged, sent.length]).toEqual([false, 0]);
  first.controller.form.change({ description: '五十个座位' });
  first.end();
  await soon();
  const { controller: page } = open();
  await soon();
  expect(page.form.place.description).toBe('五十个座位');
  page.form.change({ logoUrl: await addPicture(services, 'logo') });
  // Discards the new logo. The published one is back in the form, so only the cover counts as a
  // new picture.
  page.form.clearPicture('logoUrl');
  expect(page.form.place.logoUrl).toBe(place.logoUrl);
  page.form.change({ contactPhone: '', coverUrl: await addPicture(services, 'cover') });
  await page.save();
  expect(leave).toHaveBeenCalledWith({ edit: true });
  expect(sent).toMatchObject([
    { clubId: 7, logoUrl: '', coverUrl: 'quon-audit-test/li/cover', contactPhone: '' },
  ]);
  // The contact without a platform must be sent too, or saving another field would delete it.
  expect(sent[0]!.contactExtra).toHaveLength(2);
});

it('doesn’t undo what others have edited since the user opened the form', async () => {
  const { services, sent, answer } = await startPhone();
  const known = { ...bar, clubId: 7, logoUrl: 'https://img.example/logo.jpg', contactExtra: [] };
  const open = () => openController(() => new PlaceEditController(services, known as never, false, vi.fn()));
  const first = open();
  await soon();
  first.controller.form.change({ description: '五十个座位' });
  first.end();
  await soon();

  const { controller: page } = open();
  await soon();
  page.form.change({ contactWechat: 'moon' });
  // Not awaited yet, because saving needs the latest version from the server, which is still
  // pending.
  const saved = page.save();
  await soon();
  expect(sent).toEqual([]);
  // Others have changed the description, the address and the phone number. The user has changed
  // the description too, so only that one conflicts and the user's text wins.
  answer({ ...known, description: '六十个座位', locationAddress: '梧桐里25号', contactPhone: '0571-8801' });
  await saved;
  const changed = { description: '五十个座位', contactWechat: 'moon' };
  expect(sent).toMatchObject([{ locationAddress: '梧桐里25号', contactPhone: '0571-8801', ...changed }]);
});

it('replaces the address with that of the new point, unless the user has entered one', async () => {
  const { services } = await startPhone();
  const addresses: string[] = [];
  // The first visit takes the address found on the map. The second replaces it, since it still
  // equals the restored `foundAddress`. The user then adds a floor, so the third visit keeps that
  // text and ignores the last address.
  for (const address of ['梧桐里23号', '河边路5号', '南山路1号']) {
    const { form, leave } = await openForm(services);
    // With a position, `pickLocation` opens the map without asking for the permission. Later
    // visits get the position from the draft.
    if (!form.hasPosition) form.change({ lat: 30.2, lng: 120.1 });
    const chosen = { latitude: 30.3, longitude: 120.2, name: '酒窖', address };
    vi.mocked(openNamedRoute).mockResolvedValueOnce(chosen);
    await form.pickLocation();
    addresses.push(form.place.locationAddress);
    if (addresses.length === 2) form.change({ locationAddress: '河边路5号，二楼' });
    await leave();
  }
  expect(addresses).toEqual(['梧桐里23号', '河边路5号', '河边路5号，二楼']);
});

it('keeps the address when the map finds none for the same point, and clears it for another point', async () => {
  const { services } = await startPhone();
  const { form } = await openForm(services);
  form.change({ lat: 30.2, lng: 120.1 });
  const pick = async (latitude: number, address: string) => {
    // The name is empty too, because the picker would otherwise use it in place of a missing
    // address.
    vi.mocked(openNamedRoute).mockResolvedValueOnce({ latitude, longitude: 120.2, name: '', address });
    await form.pickLocation();
    return form.place.locationAddress;
  };
  // The picks run from left to right and build on each other. The second repeats latitude 30.3
  // without an address and changes nothing. The third moves to 30.4, where the old address would
  // be wrong.
  expect([await pick(30.3, '梧桐里23号'), await pick(30.3, ''), await pick(30.4, '')]).toEqual([
    '梧桐里23号',
    '梧桐里23号',
    '',
  ]);
});
