/*
 * Runs the create and edit controllers against a fake server and a fake phone, without rendering
 * the pages. A typical test opens a page, changes the form, leaves or submits, and then checks
 * what the server received or what a second visit restores. Uploading and route opening are
 * replaced by mocks. Since drafts are read and written asynchronously, the helpers wait with
 * `settle` after opening and leaving; a few tests skip that wait on purpose to act before the
 * draft has loaded.
 */
import type { MessageInitShape } from '@bufbuild/protobuf';
import { Code, ConnectError } from '@connectrpc/connect';
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import type { PlaceDetail } from '@/api/client/club';
import {
  type ApplyClubReq,
  Club,
  type GetClubDetailReplySchema,
  PlaceCategory,
  type UpdateClubReq,
} from '@/api/schema/gen/club/v1/club_pb';
import { createDeferred } from '@/app/createDeferred';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { openController } from '@/app/navigation/testPage';
import type { Services } from '@/app/services';
import { SessionScope } from '@/app/session/SessionScope';
import { uploadImage } from '@/media/upload/uploadImage';
import { startTestApp } from '@/test/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { PlaceCreateController } from './PlaceCreateController';
import { PlaceEditController } from './PlaceEditController';
import type { PlaceForm } from './PlaceForm';

// Vitest hoists these mocks above the imports, so the controllers already get the fake functions.
vi.mock('@/media/upload/uploadImage', () => ({ uploadImage: vi.fn() }));
vi.mock('@/app/navigation/openNamedRoute', () => ({ openNamedRoute: vi.fn() }));

/** Waits until the fake phone has finished its reads and writes, which run in several steps. */
const settle = () => new Promise(setImmediate);

/**
 * Reads the overlay on each call, because the toast changes during a test.
 */
const toastText = () => overlay.toast?.text;

/** The fake server derives the path of an uploaded picture from the content of its file. */
const uploadedPath = (content: string) => `quon-audit-test/li/${content}`;

// The overlay and the mocks are shared by the whole module. Without this reset, a toast or a call
// count from one test would leak into the next.
beforeEach(() => {
  overlay.closeToast();
  vi.mocked(openNamedRoute).mockReset();
  vi.mocked(uploadImage)
    .mockReset()
    .mockImplementation(async (file) => uploadedPath(await file.text()));
});

type Detail = MessageInitShape<typeof GetClubDetailReplySchema>;

/** Starts the app with a fake server. `received` lists the places that the server has accepted. */
async function startPhone({ detail }: { detail?: Promise<Detail> | Detail } = {}) {
  const received: (ApplyClubReq | UpdateClubReq)[] = [];
  // An object, so that a test can switch refusal on and off after the server has started.
  const server = { refuses: false };
  const receive = (request: ApplyClubReq | UpdateClubReq) => {
    if (server.refuses) throw new ConnectError('名称已存在', Code.InvalidArgument);
    received.push(request);
    return {};
  };
  const { services } = await startTestApp({
    preferences: { token: crypto.randomUUID() },
    backEnd: (router) =>
      router.service(Club, {
        applyClub: receive,
        updateClub: receive,
        // A test can pass a pending promise here to hold back the reply until it resolves it.
        getClubDetail: async () => detail ?? {},
      }),
  });
  // The content also determines the uploaded path: a picture added as 'logo' ends up at
  // `uploadedPath('logo')`.
  const addPicture = async (content: string) => (await services.device.files.add(new Blob([content]))).path;
  return { services, received, server, addPicture };
}

/** Opens the page for a new place, which restores the draft. */
async function openCreatePage(services: Services) {
  const { controller: page, end } = openController(() => new PlaceCreateController(services));
  await settle();
  // Waits after closing, so that the draft is written before the test opens the form again.
  const leave = async () => {
    end();
    await settle();
  };
  return { page, form: page.form, leave };
}

/** Opens the page that edits a place, which restores unsaved edits. */
async function openEditPage(services: Services, place: Detail) {
  const close = vi.fn();
  // The `false` means that the place isn't rejected, so its category and name are fixed.
  const { controller: page, end } = openController(
    () => new PlaceEditController(services, place as PlaceDetail, false, close),
  );
  await settle();
  const leave = async () => {
    end();
    await settle();
  };
  return { page, form: page.form, close, leave };
}

/**
 * Has every required field except the logo. Both coordinates must differ from 0, or `hasPosition`
 * would be false.
 */
const bar = {
  placeCategory: PlaceCategory.BAR,
  name: '月下酒窖',
  description: '四十个座位',
  locationAddress: '梧桐里23号',
  lat: 30.2,
  lng: 120.1,
};

describe('the form for a new place', () => {
  /** Fills in the form with two pictures. */
  async function fillForm() {
    const phone = await startPhone();
    const visit = await openCreatePage(phone.services);
    // The files must exist on the phone first, because the form refers to them by the paths
    // assigned here.
    const [logoUrl, coverUrl] = [await phone.addPicture('logo'), await phone.addPicture('cover')];
    visit.form.change({ ...bar, logoUrl, coverUrl });
    return { ...phone, ...visit, logoUrl, coverUrl };
  }

  it('restores unsent text and pictures when the user reopens the form', async () => {
    const { services, leave, logoUrl, coverUrl } = await fillForm();
    await leave();
    const { form } = await openCreatePage(services);
    expect(form.place).toMatchObject({ ...bar, logoUrl, coverUrl });
  });

  it('doesn’t lose the saved draft if the user closes the form before the draft has loaded', async () => {
    const { services, leave } = await fillForm();
    await leave();
    // Opens and closes without a pause, so the draft has had no time to load. The form is still
    // unchanged then and has an undefined `draft`, which must not replace the stored one.
    openController(() => new PlaceCreateController(services)).end();
    const { form } = await openCreatePage(services);
    expect(form.place).toMatchObject(bar);
  });

  it('keeps what the user types before the saved draft has loaded', async () => {
    const { services, leave } = await fillForm();
    await leave();
    const { form } = openController(() => new PlaceCreateController(services)).controller;
    // Makes `isChanged` true before the draft arrives, so `restore` returns early and leaves the
    // form as the user typed it.
    form.change({ name: '河谷酒馆' });
    await settle();
    expect(form.place.name).toBe('河谷酒馆');
  });

  it('sends the uploaded pictures, but no empty contact fields', async () => {
    const { page, form, received } = await fillForm();
    form.addContact();
    // Row 0 is the blank row that the form starts with, and `addContact` has appended row 1. Of
    // these two rows, the server gets one.
    form.changeContact(1, { type: '小红书', id: 'moon_cellar' });
    await page.submit();
    expect(form.isSent).toBe(true);
    expect(received).toMatchObject([
      {
        ...bar,
        logoUrl: uploadedPath('logo'),
        coverUrl: uploadedPath('cover'),
        contactExtra: [{ type: '小红书', id: 'moon_cellar' }],
      },
    ]);
  });

  it('deletes the draft and its pictures after the server has accepted the place', async () => {
    const { services, page, leave, logoUrl } = await fillForm();
    await page.submit();
    await leave();
    // An undefined `draft` shows that the reopened form equals an empty place, so nothing was
    // restored.
    expect((await openCreatePage(services)).form.draft).toBeUndefined();
    expect(await services.device.files.find(logoUrl)).toBeUndefined();
  });

  it('isn’t sent if a picture can’t be uploaded', async () => {
    const { page, received } = await fillForm();
    // Fails a single upload; later calls would succeed. One missing picture is enough to stop the
    // place from being sent.
    vi.mocked(uploadImage).mockRejectedValueOnce(new Error('The network failed'));
    await page.submit();
    expect(received).toEqual([]);
    expect(toastText()).toBe('提交失败，请重试');
  });

  it('isn’t sent for another user who has logged in while the pictures were uploading', async () => {
    const { services, page, received } = await fillForm();
    const { currentUser } = services;
    vi.mocked(uploadImage).mockImplementation(async () => {
      // Taken before the session is replaced, so that the error thrown below is the reason with
      // which the old session was aborted.
      const { requestSignal } = currentUser;
      currentUser.session.abort();
      currentUser.session = new SessionScope();
      throw requestSignal.reason;
    });
    // Removes any toast shown so far, so that the check at the end concerns `submit` alone. An
    // aborted session should end silently, unlike a failed network.
    overlay.closeToast();
    await page.submit();
    expect(received).toEqual([]);
    expect(overlay.toast).toBeUndefined();
  });

  it('uploads each picture only once, even if the user has to submit the form twice', async () => {
    const { services, page, form, leave, server, received } = await fillForm();
    // The refusal comes after both uploads have succeeded, so their server paths are already known
    // when the draft is stored.
    server.refuses = true;
    await page.submit();
    expect(form.isSent).toBe(false);
    await leave();

    server.refuses = false;
    // This is a new controller, so it can know the uploaded paths just from the draft's `uploaded`
    // entry.
    const nextVisit = await openCreatePage(services);
    await nextVisit.page.submit();
    expect(nextVisit.form.isSent).toBe(true);
    expect(received).toMatchObject([{ logoUrl: uploadedPath('logo'), coverUrl: uploadedPath('cover') }]);
    // Two pictures and two submissions give 2 calls; uploading again would give 4.
    expect(uploadImage).toHaveBeenCalledTimes(2);
  });

  it('asks for a new logo if the logo in the draft was deleted from the phone', async () => {
    const { services, leave, logoUrl } = await fillForm();
    await leave();
    await services.device.files.remove(logoUrl);
    const { page, form } = await openCreatePage(services);
    // The category and the name are checked before the logo and are filled in, so the logo is the
    // first field found missing.
    expect(form.missingFieldMessage).toBe('placeLogoMissing');
    await page.submit();
    expect(toastText()).toBe('请上传地点图标');
  });
});

describe('the map on which the user selects a place’s position', () => {
  async function startWithPermission(isAllowed: () => Promise<boolean>) {
    const { services } = await startPhone();
    await services.store.setBool('permission_location', true);
    // `locate` never settles, so a test that passes can't have depended on a position from the
    // phone.
    Object.assign(services.device.positioning, { isAllowed, locate: () => new Promise(() => {}) });
    return openCreatePage(services);
  }

  it('doesn’t open if the user has denied the location permission', async () => {
    const { form } = await startWithPermission(async () => false);
    await form.position.pick();
    expect(openNamedRoute).not.toHaveBeenCalled();
    expect(toastText()).toBe('请开启定位权限');
  });

  // In the first case the permission request never settles. In the second it succeeds at once, and
  // the wait moves on to `locate`.
  it.each([
    ['asks for the permission', () => new Promise<boolean>(() => {})],
    ['looks for its position', async () => true],
  ])('opens after at most 2 s, even if the phone still %s', async (_, isAllowed) => {
    const { form } = await startWithPermission(isAllowed);
    // Fakes just `setTimeout`, so that other timers such as `setImmediate` keep running.
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    // Runs even if the test fails, so the fake clock can't affect later tests.
    onTestFinished(() => void vi.useRealTimers());
    // Not awaited yet, because the promise can't settle before the clock is advanced.
    const picking = form.position.pick();
    await vi.advanceTimersByTimeAsync(2000);
    await picking;
    expect(openNamedRoute).toHaveBeenCalledTimes(1);
  });
});

describe('the address of a place', () => {
  /** Opens the form of a place whose address comes from the map. */
  async function openWithAddress() {
    const { services } = await startPhone();
    const visit = await openCreatePage(services);
    // Starts at latitude 30.2, so the pick at 30.3 counts as a different point.
    visit.form.change({ lat: 30.2, lng: 120.1 });
    await pickPoint(visit.form, 30.3, '梧桐里23号');
    expect(visit.form.place.locationAddress).toBe('梧桐里23号');
    return { services, ...visit };
  }

  async function pickPoint(form: PlaceForm, latitude: number, address: string) {
    // Answers just the next call of the mocked route. The longitude is the same for each pick, so
    // equal latitudes mean the same point.
    vi.mocked(openNamedRoute).mockResolvedValueOnce({ latitude, longitude: 120.2, name: '', address });
    await form.position.pick();
  }

  it('is replaced when the user selects another point on the map', async () => {
    const { services, leave } = await openWithAddress();
    await leave();
    const { form } = await openCreatePage(services);
    // The form was reopened, so it knows from the draft's `foundAddress` that the current address
    // came from the map and may be replaced.
    await pickPoint(form, 30.4, '河边路5号');
    expect(form.place.locationAddress).toBe('河边路5号');
  });

  it('isn’t overwritten by the map after the user has edited the address', async () => {
    const { services, form, leave } = await openWithAddress();
    // The address now differs from `foundAddress`, which marks it as the user's own text.
    form.change({ locationAddress: '梧桐里23号，二楼' });
    await leave();
    const nextVisit = await openCreatePage(services);
    await pickPoint(nextVisit.form, 30.4, '南山路1号');
    expect(nextVisit.form.place.locationAddress).toBe('梧桐里23号，二楼');
  });

  it('is kept when the user selects the same point on the map again', async () => {
    const { form } = await openWithAddress();
    // Latitude 30.3 is already selected, so the empty address of this reply must not erase the
    // known one.
    await pickPoint(form, 30.3, '');
    expect(form.place.locationAddress).toBe('梧桐里23号');
  });

  it('is cleared when the user selects a point that has no address', async () => {
    const { form } = await openWithAddress();
    // Here the point has moved from 30.3 to 30.4, so the old address would describe the wrong
    // place.
    await pickPoint(form, 30.4, '');
    expect(form.place.locationAddress).toBe('');
  });
});

describe('the form that edits a place', () => {
  // The first contact has no platform but does have an id, so it isn't filtered out as empty.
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

  it('sends nothing if the user has changed nothing', async () => {
    const { services, received } = await startPhone({ detail: place });
    const { page, form } = await openEditPage(services, place);
    // Returns before the latest fields are fetched, because `submit` stops if `isChanged` is
    // false.
    await page.save();
    expect(form.isChanged).toBe(false);
    expect(received).toEqual([]);
  });

  it('restores unsaved changes when the user reopens the form', async () => {
    const { services } = await startPhone({ detail: place });
    const firstVisit = await openEditPage(services, place);
    firstVisit.form.change({ description: '五十个座位' });
    await firstVisit.leave();
    const { form } = await openEditPage(services, place);
    expect(form.place.description).toBe('五十个座位');
  });

  it('shows the published logo again when the user removes a newly chosen logo', async () => {
    const { services, addPicture } = await startPhone({ detail: place });
    const { form } = await openEditPage(services, place);
    form.change({ logoUrl: await addPicture('logo') });
    // Puts back the value from `serverPlace`, where a new place would have an empty string.
    form.pictures.remove('logoUrl');
    expect(form.place.logoUrl).toBe(place.logoUrl);
  });

  it('uploads only new pictures, and closes when the place is saved', async () => {
    const { services, received, addPicture } = await startPhone({ detail: place });
    const { page, form, close } = await openEditPage(services, place);
    form.change({ contactPhone: '', coverUrl: await addPicture('cover') });
    await page.save();
    // The two empty strings differ in meaning: `logoUrl` is empty because the published logo isn't
    // new, `contactPhone` because the user cleared it.
    expect(received).toMatchObject([
      { clubId: 7, logoUrl: '', coverUrl: uploadedPath('cover'), contactPhone: '' },
    ]);
    expect(received[0]!.contactExtra).toHaveLength(2);
    expect(close).toHaveBeenCalledWith({ edit: true });
  });

  it('doesn’t overwrite fields that only other users have changed in the meantime', async () => {
    const latest = createDeferred<Detail>();
    const { services, received } = await startPhone({ detail: latest.promise });
    const firstVisit = await openEditPage(services, place);
    firstVisit.form.change({ description: '五十个座位' });
    await firstVisit.leave();

    const { page, form } = await openEditPage(services, place);
    form.change({ contactWechat: 'moon' });
    // Not awaited, because saving waits for the reply that `latest` still holds back.
    const saving = page.save();
    await settle();
    // The place must not be sent before the latest version has been merged.
    expect(received).toEqual([]);
    const othersEdits = { locationAddress: '梧桐里25号', contactPhone: '0571-8802' };
    latest.resolve({ ...place, ...othersEdits, description: '六十个座位' });
    await saving;
    // The address and the phone number were changed by others alone, so their values win. The
    // description was changed on both sides, and this user's 五十个座位 beats 六十个座位. The WeChat id was
    // changed here alone and is kept.
    expect(received).toMatchObject([{ ...othersEdits, description: '五十个座位', contactWechat: 'moon' }]);
  });
});
