import type { Device } from '@/device/device';
import { appVersion, type readDeviceModel } from '@/device/info';
import type { KeyValueStore } from '../stores/KeyValueStore';

/** Information about the phone that every API call contains. Nothing is read before the privacy consent. */
export class DeviceInfoService {
  readonly appVersion = appVersion;

  constructor(
    private readonly store: KeyValueStore,
    private readonly channel: Device['channel'],
    private readonly readModel: typeof readDeviceModel,
  ) {}

  async start(): Promise<void> {
    this.store.setString('app_version', this.appVersion);
    await Promise.all([this.loadDeviceIdentity(), this.loadMemoryLevel()]);
  }

  /** If the phone doesn't provide this information, the values from an earlier start are kept. */
  private async loadDeviceIdentity(): Promise<void> {
    try {
      const { osVersion, manufacturer, model } = await this.readModel();
      const guid = await this.channel.getAndroidId();
      this.store.setString('device_guid', guid);
      this.store.setString('device_os', 'Android');
      this.store.setString('device_os_version', osVersion);
      this.store.setString('device_manufacturer', manufacturer);
      this.store.setString('device_model', model);
    } catch {}
  }

  /** The memory level, 2, 4, 6 or 8, limits how much the map shows at once. */
  private async loadMemoryLevel(): Promise<void> {
    if (this.store.getDouble('device_memory_level') > 0) return;
    const gigabytes = await this.channel.getTotalMemory().then(
      (megabytes) => megabytes / 1024,
      () => Number.POSITIVE_INFINITY,
    );
    const level = [2, 4, 6].find((size) => gigabytes <= size + 0.5) ?? 8;
    await this.store.setDouble('device_memory_level', level);
  }
}
