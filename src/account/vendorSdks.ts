import { website } from '@/app/addresses';
import type { Device } from '@/device/device';

/** The app's keys for third-party SDKs. Release builds set them through environment variables. */
export const vendorKeys = {
  weChatAppId: import.meta.env?.VITE_WECHAT_APP_ID ?? 'wx0000000000000000',
  qqAppId: import.meta.env?.VITE_QQ_APP_ID ?? '100000000',
  carrierAppKey: import.meta.env?.VITE_CARRIER_APP_KEY ?? '0000000000000',
  carrierAppSecret: import.meta.env?.VITE_CARRIER_APP_SECRET ?? '0'.repeat(32),
  smsTemplate: import.meta.env?.VITE_SMS_TEMPLATE ?? '0000000',
};

/** Registers the app with the SDKs of WeChat and QQ, which require this before any other call. */
export async function initShareSdks({ qq, weChat }: Pick<Device, 'qq' | 'weChat'>): Promise<void> {
  const { qqAppId, weChatAppId } = vendorKeys;
  await qq.setIsPermissionGranted(true);
  await qq.registerApp({ appId: qqAppId, universalLink: `${website.home}qq_conn/${qqAppId}` });
  await weChat.registerApp({ appId: weChatAppId, universalLink: `${website.home}quon/` });
}

/** Registers the app with WeChat and QQ, and returns which of these two apps are installed. */
export async function findVendorApps(device: Pick<Device, 'qq' | 'weChat'>) {
  await initShareSdks(device);
  const [weChatInstalled, qqInstalled] = await Promise.all([
    device.weChat.isWeChatInstalled(),
    device.qq.isQQInstalled(),
  ]);
  return { weChatInstalled, qqInstalled };
}
