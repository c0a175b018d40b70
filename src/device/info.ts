/*
 * Provides the app's version from the package file and the phone's model from the browser's client
 * hints, reduced to printable ASCII.
 */
import { version } from '../../package.json';

export const appVersion = version;

interface DeviceModel {
  osVersion: string;
  manufacturer: string;
  model: string;
}

/**
 * Reads the phone's model and system version. API calls send them as headers, which only allow ASCII
 * characters.
 */
export async function readDeviceModel(): Promise<DeviceModel> {
  // Some browsers lack `userAgentData`. Then `details` is undefined and all three fields become
  // empty strings.
  const { userAgentData } = navigator as { userAgentData?: UserAgentData };
  const details = await userAgentData?.getHighEntropyValues(['model', 'platformVersion']);
  return {
    osVersion: toAscii(details?.platformVersion),
    manufacturer: toAscii(details?.brands.at(-1)?.brand),
    model: toAscii(details?.model || details?.platform),
  };
}

interface UserAgentData {
  getHighEntropyValues(names: string[]): Promise<{
    brands: { brand: string }[];
    platform: string;
    platformVersion?: string;
    model?: string;
  }>;
}

/**
 * NFKD separates accents from letters, so `é` becomes `e` instead of disappearing.
 */
const toAscii = (text = '') =>
  text
    .normalize('NFKD')
    .replace(/[^ -~]/g, '')
    .trim();
