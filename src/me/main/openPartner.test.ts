/*
 * Checks what `openPartner` reports and shows, with WeChat replaced by two fixed answers. Each
 * case looks at the reported result and at the layers that are open afterwards.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import type { CooperationData } from '@/api/schema/gen/system/v1/system_pb';
import { navigator } from '@/app/navigation/Navigator';
import { startTestApp } from '@/test/startTestApp';
import { openPartner } from './openPartner';

// The navigator is shared by the tests in this file. A dialog left open by one test would appear
// in the `openLayers` of the next.
afterEach(() => {
  for (const layer of navigator.openLayers) navigator.close(layer);
});

/** Opens a partner's mini program on a phone, and returns the result that the app reports. */
async function openOnPhone(weChat: { isInstalled: boolean; canLaunch: boolean }) {
  const { services } = await startTestApp();
  const report = vi.spyOn(services.analytics, 'reportAnalyticsEvent');
  Object.assign(services.device.weChat, {
    isWeChatInstalled: async () => weChat.isInstalled,
    launchMiniProgram: async () => weChat.canLaunch,
  });
  // The cast is enough here because `openPartner` reads just these two fields.
  await openPartner(services, { miniProgramId: 'gh_1', jumpUrl: 'index' } as CooperationData);
  // Checking the names in order also ensures that the second call, read below, is the one with the
  // result.
  expect(report.mock.calls.map(([name]) => name)).toEqual([
    'c_health_service_click',
    's_weapp_launch_result',
  ]);
  return report.mock.calls[1]![1].result;
}

describe('opening a partner’s mini program', () => {
  it('reports a success to analytics if the mini program opens', async () => {
    expect(await openOnPhone({ isInstalled: true, canLaunch: true })).toBe('success');
    expect(navigator.openLayers).toEqual([]);
  });

  it.each([
    ['WeChat isn’t installed', { isInstalled: false, canLaunch: false }, 'no_wechat'],
    ['WeChat can’t launch the mini program', { isInstalled: true, canLaunch: false }, 'fail'],
  ])('shows a dialog and reports the failure to analytics if %s', async (_, weChat, result) => {
    expect(await openOnPhone(weChat)).toBe(result);
    expect(navigator.openLayers).toMatchObject([{ kind: 'dialog' }]);
  });
});
