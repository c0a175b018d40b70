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

/** The permanent services, made once in the order that start-up fixes. Controllers get them in their constructor. */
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
  /** Any picture, voice or video by the name that the app has for it; fails when it can't be had. */
  readonly openMedia: (reference: string, fromCacheOnly?: boolean) => Promise<Blob>;
  /** The address under which a video or sound plays while it loads. */
  readonly streamMedia: (reference: string) => Promise<string>;
  /** For errors that are caught, but that nobody expected. */
  readonly reportError: ReportError;
  /** Ends the app, as the phone's own way out does. */
  readonly leaveApp: () => void;
  /** There while the root screen is open. */
  root?: RootScreen;
}

const ServicesContext = createContext<Services | undefined>(undefined);

export const ServicesProvider = ServicesContext.Provider;

export function useServices(): Services {
  const services = useContext(ServicesContext);
  if (!services) throw new Error('The services are not there yet');
  return services;
}
