import { initShareSdks } from '@/account/vendorSdks';
import type { Services } from '@/app/services';
import type { KeyValueStore } from '@/app/stores/KeyValueStore';
import type { CrashReportingOptions } from '@/device/sdk/crashReporting';

export const hasAcceptedConsent = (store: KeyValueStore) => store.getBool('first_open');

export async function recordConsentAccepted(store: KeyValueStore): Promise<void> {
  await Promise.all([store.setBool('first_open', true), store.setInt('download_time', Date.now())]);
}

/**
 * Starts the services that read the phone's identity or send data to third parties. They may run only after
 * the privacy consent.
 */
export async function startAfterConsent(services: Services): Promise<void> {
  const { deviceInfo, ads, analytics, device, reportError } = services;
  // Reports errors instead of throwing them, so that the app starts even if a service fails.
  const runSafely = (task: () => Promise<unknown>) => task().catch(reportError);
  await runSafely(() => initShareSdks(device));
  await runSafely(() => deviceInfo.start());
  runSafely(() => ads.start());
  runSafely(() => device.crashReporting.initialize(crashReporting));
  runSafely(() => analytics.start(sdkKeys.analytics));
}

/** The SDK vendors issue these keys. They are set only in builds for app stores. */
const sdkKeys = {
  crashReporting: import.meta.env?.VITE_CRASH_REPORTING_ID ?? '',
  analytics: import.meta.env?.VITE_ANALYTICS_KEY ?? '',
};

/** Reports when the app crashes, doesn't respond for 3 s or is killed by the phone. */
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
