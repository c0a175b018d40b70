import { initShareSdks } from '@/account/vendorSdks';
import type { Services } from '@/app/services';
import type { KeyValueStore } from '@/app/stores/KeyValueStore';
import type { CrashReportingOptions } from '@/device/sdk/crashReporting';

export const hasAcceptedConsent = (store: KeyValueStore) => store.getBool('first_open');

export async function recordConsentAccepted(store: KeyValueStore): Promise<void> {
  await Promise.all([store.setBool('first_open', true), store.setInt('download_time', Date.now())]);
}

/** What reads the phone's identity or talks to other companies: it runs only with the user's consent. */
export async function startAfterConsent(services: Services): Promise<void> {
  const { deviceInfo, ads, analytics, device, reportError } = services;
  // None of them may keep the user from the app.
  const start = (task: () => Promise<unknown>) => task().catch(reportError);
  await start(() => initShareSdks(device));
  await start(() => deviceInfo.start());
  start(() => ads.start());
  start(() => device.crashReporting.initialise(crashReporting));
  start(() => analytics.start(sdkKeys.analytics));
}

/** Issued by each company; a build for a shop sets its own. */
const sdkKeys = {
  crashReporting: import.meta.env?.VITE_CRASH_REPORTING_ID ?? '',
  analytics: import.meta.env?.VITE_ANALYTICS_KEY ?? '',
};

/** An app that stands still for 3 s or is ended from outside is reported like a crash. */
const crashReporting: CrashReportingOptions = {
  appId: sdkKeys.crashReporting,
  debugMode: false,
  initDelay: 0,
  enableCatchAnrTrace: false,
  enableRecordAnrMainStack: true,
  uploadLogs: true,
  blockMonitor: { enabled: true, timeout: 3 },
  detectUnexpectedExit: true,
  symbolicateInProcess: true,
};
