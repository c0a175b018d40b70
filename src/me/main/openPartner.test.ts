import { afterEach, expect, it, vi } from 'vitest';
import type { CooperationData } from '@/api/schema/gen/system/v1/system_pb';
import { navigator } from '@/app/navigation/Navigator';
import { startTestApp } from '@/start/startTestApp';
import { openPartner } from './openPartner';

afterEach(() => {
  for (const layer of navigator.openLayers) navigator.close(layer);
});

it.each([
  ['success', true, true],
  ['fail', true, false],
  ['no_wechat', false, false],
])(
  'reports the launch of a partner’s mini program as %s, and shows a dialog if it fails',
  async (result, isInstalled, isLaunched) => {
    const { services } = await startTestApp();
    const report = vi.spyOn(services.analytics, 'reportAnalyticsEvent');
    Object.assign(services.device.weChat, {
      isWeChatInstalled: async () => isInstalled,
      launchMiniProgram: async () => isLaunched,
    });
    await openPartner(services, { miniProgramId: 'gh_1', jumpUrl: 'index' } as CooperationData);
    expect(navigator.openLayers.map(({ kind }) => kind)).toEqual(isLaunched ? [] : ['dialog']);
    expect(report.mock.calls.map(([name, { result }]) => result ?? name)).toEqual([
      'c_health_service_click',
      result,
    ]);
  },
);
