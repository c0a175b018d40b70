/*
 * Builds the app's services, connects them to each other and returns them as one `Services`
 * object. `bootstrapServices` first constructs everything, then hands the API client and the
 * navigator what they read at run time, and after that restores the texts and the login. Several
 * services need one another, so some constructors receive closures that look at the shared
 * `services` object later. App links are handled once the login is restored, and the steps bound
 * to the privacy consent come last.
 */
import { reaction } from 'mobx';
import { configureApi } from '@/api/client/environment';
import { AppLinks } from '@/app/links/AppLinks';
import { LocationService } from '@/app/location/LocationService';
import { navigator } from '@/app/navigation/Navigator';
import { isOpenToTeenagers, isTeenModeOn } from '@/app/navigation/teenMode';
import { AdController } from '@/app/phone/AdController';
import { AnalyticsService } from '@/app/phone/AnalyticsService';
import { DeviceInfoService } from '@/app/phone/DeviceInfoService';
import { PushService } from '@/app/phone/PushService';
import { createErrorReporter } from '@/app/phone/reportErrors';
import type { Services } from '@/app/services';
import { Bans } from '@/app/session/Bans';
import { CurrentUserController } from '@/app/session/CurrentUserController';
import { LogoutSteps } from '@/app/session/LogoutSteps';
import { AppSettingsService, type SystemSettings } from '@/app/settings/AppSettingsService';
import { KeyValueStore } from '@/app/stores/KeyValueStore';
import { LocalCacheService } from '@/app/stores/LocalCacheService';
import { referencedFiles } from '@/app/stores/referencedFiles';
import { t, texts } from '@/app/texts/texts';
import type { Device } from '@/device/device';
import { fetchCode } from '@/device/fetchCode';
import { hasJustTapped } from '@/device/hasJustTapped';
import type { readDeviceModel } from '@/device/info';
import type { Notifications } from '@/device/notifications';
import type { Table } from '@/device/storage/Table';
import { storeCode } from '@/im/client/store/storeCode';
import { LazyIm } from '@/im/service/LazyIm';
import { openMedia, streamMedia } from '@/media/openMedia';
import { hideLoading, overlay, showLoading, showToast } from '@/ui_kit/feedback/overlay';
import { hasAcceptedConsent, startAfterConsent } from './consent';
import { openAppLink } from './openAppLink';
import { openOutsideLink } from './openOutsideLink';
import { showOpenFailure } from './showOpenFailure';

/** What `bootstrapServices` needs from the phone. Tests pass a fake phone. */
export interface Phone {
  device: Device;
  display: SystemSettings;
  openTable(name: string): Promise<Table<string>>;
  openNotifications(onTap: (payload: string) => void): Notifications;
  /**
   * `typeof` on a type-only import takes over the real function's signature without loading its
   * module.
   */
  readDeviceModel: typeof readDeviceModel;
  leaveApp(): void;
}

/** Creates the app's services and restores the settings and the login. */
export async function bootstrapServices(phone: Phone): Promise<Services> {
  const services = await createServices(phone);
  const { device, store, settings, location, currentUser, links, im, reportError } = services;
  // The API client is configured before `restore()` below, so a request sent during the restore
  // would already find its transport and session.
  connectApi(services);
  connectNavigator(services);
  // `reaction` skips the initial value, so nothing is shown or hidden at startup. It responds when
  // `loggingOut` changes.
  reaction(
    () => currentUser.loggingOut,
    (isLoggingOut) => (isLoggingOut ? showLoading() : hideLoading()),
  );
  // Registered before `restore()`, so that a logout from then on also ends `im`.
  currentUser.onLogout(() => im.end());

  // A failure here is reported and the app still starts. The next step has no such catch: if the
  // texts or the login can't be restored, `bootstrapServices` rejects.
  await location.start().catch(reportError);
  await Promise.all([settings.loadTexts(), currentUser.restore()]);
  links.listen(device.appLinks);
  device.weChat.onLaunchMessage((text) => links.openWeChatExtMsg(text));
  if (hasAcceptedConsent(store)) {
    // If `agreeInit` fails, the app starts anyway.
    await device.nativeBridge.agreeInit().catch(reportError);
    // This waits for the share SDKs and `deviceInfo`, while ads, crash reports and analytics go on
    // starting in the background.
    await startAfterConsent(services);
  }
  return services;
}

/**
 * Creates all services. Ads, analytics, crash reports and the service that reads the phone's identity start
 * only after the privacy consent.
 */
async function createServices(phone: Phone): Promise<Services> {
  const { device, leaveApp } = phone;
  const reportError = createErrorReporter(device.crashReporting);
  const [store, replies, imUsers] = await Promise.all([
    KeyValueStore.load(device.preferences, device.protectedPreferences),
    phone.openTable('api_cache'),
    phone.openTable('im_user'),
  ]);
  const cache = new LocalCacheService(replies, imUsers);
  const settings = new AppSettingsService(store, phone.display);
  // `services` is declared further down. The closure may name it because it runs on logout, after
  // the assignment. A call before that would throw a ReferenceError.
  const logoutSteps = new LogoutSteps(store, cache, reportError, () => removeFiles(services));
  const currentUser = new CurrentUserController(store, cache, logoutSteps);
  const links = new AppLinks(currentUser, { openAppLink, openOutsideLink });
  // The tap handler must be passed at creation, so `links` has to exist before the notifications.
  const notifications = phone.openNotifications((payload) => links.handleNotificationTap(payload));
  // `im` gets two functions instead of values: `loadIm` needs the finished object, and the token
  // check asks for the current user's key at each call.
  const services: Services = {
    device,
    notifications,
    store,
    cache,
    settings,
    location: new LocationService(store, device.positioning),
    currentUser,
    bans: new Bans(currentUser, cache),
    deviceInfo: new DeviceInfoService(store, device.nativeBridge, phone.readDeviceModel),
    im: new LazyIm(
      () => loadIm(services),
      () => store.has(currentUser.userKey('_im_token')),
    ),
    ads: new AdController(device.ads, store, currentUser, settings),
    analytics: new AnalyticsService(device.analytics),
    links,
    push: new PushService(device.push, notifications, links),
    openMedia: (reference, options) => openMedia({ device, currentUser }, reference, options),
    streamMedia: (reference) => streamMedia(currentUser, reference),
    reportError,
    leaveApp,
  };
  return services;
}

/** Removes the account's files and notifications on logout. Keeps the photos that a draft needs. */
async function removeFiles(services: Services): Promise<void> {
  const { device, notifications } = services;
  // The list of needed files is complete before anything is removed. If collecting it fails, no
  // photo is deleted.
  const removeUnneededPhotos = async () => device.gallery.removeAllOutside(await referencedFiles(services));
  // The four removals run at the same time. If one fails, the others still continue, but the
  // returned promise rejects.
  await Promise.all([
    device.removePrivateFiles(),
    device.mediaCache.clear(),
    removeUnneededPhotos(),
    notifications.clear(),
  ]);
}

async function loadIm(services: Services) {
  // Both downloads run in parallel, and `imOf` is called after both have finished, although the
  // result of `fetchCode` isn't used here.
  const [{ imOf }] = await Promise.all([import('@/im/service/imOf'), fetchCode(storeCode)]);
  return imOf(services);
}

/** Gives the API client access to the session, the stores and the screen. */
function connectApi({ device, currentUser, deviceInfo, im, store, cache }: Services): void {
  configureApi({
    transport: device.gateway,
    session: currentUser,
    device: deviceInfo,
    // A getter, because `configureApi` is called once while this value changes later. A plain
    // property would keep the value from startup.
    get isUsedOnOtherDevice() {
      return im.isUsedOnOtherDevice;
    },
    store,
    cache,
    ui: {
      toast: showToast,
      text: t,
      get language() {
        return texts.language;
      },
      get isWaiting() {
        return overlay.loading.isRunning;
      },
      get hasJustTapped() {
        return hasJustTapped();
      },
    },
  });
}

function connectNavigator({ store }: Services): void {
  navigator.showOpenFailure = showOpenFailure;
  // Checked at each call, so a change of teen mode needs no restart. With teen mode off no page is
  // locked; with it on, a page is locked unless `isOpenToTeenagers(name)` is true.
  navigator.isLocked = (name) => isTeenModeOn(store) && !isOpenToTeenagers(name);
}
