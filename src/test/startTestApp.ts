/*
 * Runs the app's real bootstrap on a fake phone and returns the services with the handles that
 * tests use to act on it. One `calls` array is shared by the fakes and the caller, so it may be
 * emptied but not replaced.
 */
import type { Notifications } from '@/device/notifications';
import { bootstrapServices } from '@/start/bootstrapServices';
import { createFakeDevice, type FakeDeviceOptions } from './createFakeDevice';

export interface TestAppOptions extends FakeDeviceOptions {
  language?: string;
  isDark?: boolean;
}

/**
 * For tests: starts the app's services on a fake phone. `calls` lists the calls to the phone, the SDKs and
 * the server in order.
 */
export async function startTestApp(options: TestAppOptions = {}) {
  const calls: string[] = [];
  const { device, tables, enterState, openLink } = createFakeDevice(calls, options);
  const { language = 'zh-CN', isDark = false } = options;
  // Does nothing until the bootstrap registers its listener, which `turnDark` then calls.
  let darkListener = (_isDark: boolean) => {};
  const notifications: Partial<Notifications> = {
    requestPermission: async () => true,
    setBadge: async () => {},
    clear: async () => {},
  };

  const services = await bootstrapServices({
    device,
    display: {
      isDark,
      language,
      onDarkChange: (listener) => {
        darkListener = listener;
      },
    },
    // Only the names in `tables` work; another name gives `undefined`.
    openTable: async (name) => tables[name as keyof typeof tables],
    openNotifications: () => notifications as Notifications,
    readDeviceModel: async () => ({ osVersion: '14', manufacturer: 'Maker', model: 'One' }),
    leaveApp: () => calls.push('left'),
  });
  return {
    services,
    calls,
    tables,
    enterState,
    openLink,
    turnDark: (isDark: boolean) => darkListener(isDark),
  };
}
