import type { Device } from '@/device/device';
import { appVersion, type readDeviceModel } from '@/device/info';
import type { KeyValueStore } from '../stores/KeyValueStore';

/**
 * Reads information about the phone and stores it. API calls contain the phone's id, system and model, and
 * the memory level limits how many people the map shows. Nothing is read before the user has accepted the
 * privacy policy.
 */
export class DeviceInfoService {
  readonly appVersion = appVersion;

  constructor(
    private readonly store: KeyValueStore,
    private readonly nativeBridge: Device['nativeBridge'],
    private readonly readModel: typeof readDeviceModel,
  ) {}

  async start(): Promise<void> {
    this.store.setString('app_version', this.appVersion);
    await Promise.all([this.loadDeviceIdentity(), this.loadMemoryLevel()]);
  }

  private async loadDeviceIdentity(): Promise<void> {
    try {
      const { osVersion, manufacturer, model } = await this.readModel();
      const guid = await this.nativeBridge.getAndroidId();
      this.store.setString('device_guid', guid);
      this.store.setString('device_os', 'Android');
      this.store.setString('device_os_version', osVersion);
      this.store.setString('device_manufacturer', manufacturer);
      this.store.setString('device_model', model);
    } catch {
      // Keep the values that were stored when the app last started.
    }
  }

  private async loadMemoryLevel(): Promise<void> {
    if (this.store.getDouble('device_memory_level') > 0) return;
    // If the size of the memory isn't known, the phone gets the highest level.
    const megabytes = await this.nativeBridge.getTotalMemory().catch(() => Number.POSITIVE_INFINITY);
    await this.store.setDouble('device_memory_level', memoryLevel(megabytes / 1024));
  }
}

function memoryLevel(gigabytes: number): 2 | 4 | 6 | 8 {
  if (gigabytes <= 2.5) return 2;
  if (gigabytes <= 4.5) return 4;
  if (gigabytes <= 6.5) return 6;
  return 8;
}
