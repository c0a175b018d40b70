/*
 * Creates the app's device services and returns them as one object. openDevice first opens the
 * storage tables, then builds the services on top of them and connects those that depend on each
 * other. The interface mostly names contracts, while openDevice picks the implementations, such as
 * the simulated SDKs, so callers don't depend on that choice.
 */
import type { Transport } from '@connectrpc/connect';
import { AppLinkSource } from './appLinks';
import { LocalFiles } from './files';
import { Gallery, type GalleryEntry } from './gallery';
import { createGatewayTransport } from './gateway';
import { Lifecycle } from './lifecycle';
import { MediaCache } from './mediaCache';
import { NativeBridge } from './NativeBridge';
import { ObjectUrls } from './objectUrls';
import { positioning } from './positioning';
import { removePrivateFiles } from './privateFiles';
import type { Ads } from './sdk/ads';
import { type AlipaySdk, SimulatedAlipay } from './sdk/alipay';
import { type Analytics, ConsoleAnalytics } from './sdk/analytics';
import type { CarrierLoginSdk } from './sdk/carrier';
import { ConsoleCrashReporting, type CrashReporting } from './sdk/crashReporting';
import { NoPush, type Push } from './sdk/push';
import type { QqSdk } from './sdk/qq';
import { SampleAds } from './sdk/SampleAds';
import { SimulatedCarrierLogin } from './sdk/SimulatedCarrierLogin';
import { SimulatedQq } from './sdk/SimulatedQq';
import { SimulatedWeChat } from './sdk/SimulatedWeChat';
import { SimulatedSmsCodes, type SmsCodeSdk } from './sdk/sms';
import { SimulatedSmsMessages, type SmsMessages } from './sdk/smsMessages';
import type { WeChatSdk } from './sdk/wechat';
import { ProtectedStorage, type SealedText } from './storage/ProtectedStorage';
import { openTable } from './storage/Table';
import { PlainStorage, type TextStorage } from './storage/TextStorage';

/**
 * The services of the phone that are created once, when the app starts, and a few stateless ones that tests
 * replace. Other stateless services, such as the camera, are imported where they are needed.
 */
export interface Device {
  gateway: Transport;
  lifecycle: Lifecycle;
  appLinks: AppLinkSource;
  nativeBridge: NativeBridge;
  preferences: TextStorage;
  /**
   * Has the same interface as `preferences`, but is built on a table of sealed texts and a table
   * of keys.
   */
  protectedPreferences: TextStorage;
  files: LocalFiles;
  gallery: Gallery;
  mediaCache: MediaCache;
  removePrivateFiles: typeof removePrivateFiles;
  /**
   * Asks the browser not to delete the app's data when storage runs low. Some browsers ask the user first.
   */
  keepStorage(): Promise<boolean>;
  objectUrls: ObjectUrls;
  positioning: typeof positioning;
  crashReporting: CrashReporting;
  analytics: Analytics;
  ads: Ads;
  push: Push;
  smsCodes: SmsCodeSdk;
  smsMessages: SmsMessages;
  carrierLogin: CarrierLoginSdk;
  weChat: WeChatSdk;
  alipay: AlipaySdk;
  qq: QqSdk;
}

/**
 * Creating the AppLinkSource takes the link out of the app's URL, so a second call wouldn't find
 * the link that opened the app.
 */
export async function openDevice(): Promise<Device> {
  // The names on the left must keep the order of the tables below. The compiler wouldn't notice if
  // `identity` and `preferences` were swapped, because both hold strings. If one table fails to
  // open, the whole call rejects.
  const [identity, preferences, secrets, keys, blobs, entries] = await Promise.all([
    openTable<string>('identity'),
    openTable<string>('preferences'),
    openTable<SealedText>('protected'),
    openTable<CryptoKey>('keys'),
    openTable<Blob>('files'),
    openTable<GalleryEntry>('gallery'),
  ]);
  // The installation id has its own table, apart from the preferences.
  const nativeBridge = new NativeBridge(new PlainStorage(identity));
  const files = new LocalFiles(blobs);
  const objectUrls = new ObjectUrls();
  // Passing a function means that the start doesn't wait for the id. NativeBridge remembers its
  // promise, so the SDKs that call this all get the same id.
  const getInstallationId = () => nativeBridge.getAndroidId();
  // The gallery shares `files`, and the media cache asks the same `objectUrls` that callers get,
  // so don't create separate instances for them.
  return {
    gateway: createGatewayTransport(),
    lifecycle: new Lifecycle(),
    appLinks: new AppLinkSource(),
    nativeBridge,
    preferences: new PlainStorage(preferences),
    protectedPreferences: await ProtectedStorage.open(secrets, keys),
    files,
    gallery: new Gallery(files, entries),
    mediaCache: new MediaCache((key) => objectUrls.isAbandoned(key)),
    removePrivateFiles,
    // Where the browser has no storage manager, the optional call gives undefined, which becomes
    // false instead of an error.
    keepStorage: async () => (await navigator.storage?.persist()) ?? false,
    objectUrls,
    positioning,
    crashReporting: new ConsoleCrashReporting(),
    analytics: new ConsoleAnalytics(),
    ads: new SampleAds(),
    push: new NoPush(),
    smsCodes: new SimulatedSmsCodes(),
    smsMessages: new SimulatedSmsMessages(),
    carrierLogin: new SimulatedCarrierLogin(getInstallationId),
    weChat: new SimulatedWeChat(getInstallationId),
    alipay: new SimulatedAlipay(),
    qq: new SimulatedQq(getInstallationId),
  };
}
