import { createContext, useContext } from 'react';
import type { Device } from '@/device/device';
import type { Notifications } from '@/device/notifications';
import type { AppLinks } from './links/AppLinks';
import type { LocationService } from './location/LocationService';
import type { RootScreen } from './navigation/RootScreen';
import type { AdController } from './phone/AdController';
import type { AnalyticsService } from './phone/AnalyticsService';
import type { DeviceInfoService } from './phone/DeviceInfoService';
import type { PushService } from './phone/PushService';
import type { ReportError } from './phone/reportErrors';
import type { Bans } from './session/Bans';
import type { CurrentUserController } from './session/CurrentUserController';
import type { ImSession } from './session/ImSession';
import type { AppSettingsService } from './settings/AppSettingsService';
import type { KeyValueStore } from './stores/KeyValueStore';
import type { LocalCacheService } from './stores/LocalCacheService';

/** The permanent services, created once at start-up. Controllers receive them in their constructor. */
export interface Services {
  readonly device: Device;
  readonly notifications: Notifications;
  readonly store: KeyValueStore;
  readonly cache: LocalCacheService;
  readonly settings: AppSettingsService;
  readonly location: LocationService;
  readonly currentUser: CurrentUserController;
  readonly bans: Bans;
  readonly deviceInfo: DeviceInfoService;
  readonly im: ImSession;
  readonly ads: AdController;
  readonly analytics: AnalyticsService;
  readonly links: AppLinks;
  readonly push: PushService;
  /** Loads a picture, voice message or video by its media reference. Rejects if the file isn't available. */
  readonly openMedia: (reference: string, options?: { fromCacheOnly?: boolean }) => Promise<Blob>;
  /** Returns a URL from which a video or audio file can be played while it loads. */
  readonly streamMedia: (reference: string) => Promise<string>;
  /** Reports an unexpected error to the developers after the app has caught it. */
  readonly reportError: ReportError;
  readonly leaveApp: () => void;
  /** Defined only while the root screen is open. */
  root?: RootScreen;
}

const ServicesContext = createContext<Services | undefined>(undefined);

export const ServicesProvider = ServicesContext.Provider;

export function useServices(): Services {
  const services = useContext(ServicesContext);
  if (!services) throw new Error('useServices must be called inside a ServicesProvider');
  return services;
}
