import type { ServiceImpl } from '@connectrpc/connect';
import { AppPlatform, type System } from '@/api/schema/gen/system/v1/system_pb';
import { SERVICE_USER_ID, userIdOf } from '../accounts/users';
import type { Backend } from '../backend';
import { callerOf } from '../gateway/authentication';
import { permissionDenied } from '../gateway/errors';
import { pictureWidths } from '../media/media';
import { isNewer } from './releases';

export function systemService({ releases, support, media }: Backend): Partial<ServiceImpl<typeof System>> {
  return {
    checkAppVersion({ version }) {
      const latest = releases.latest();
      const isOutdated = isNewer(latest.version, version);
      const isForce = latest.isForce && isOutdated;
      return { isOutdated, isForce, latest: { ...latest, platform: AppPlatform.ANDROID } };
    },

    getCooperationData(_, context) {
      const { userId, language } = callerOf(context);
      const zh = language === 'zh';
      return {
        name: zh ? '健康体检' : 'Health check',
        miniProgramId: 'gh_quon_health',
        jumpUrl: 'pages/index/index',
        icon: media.urlOf('seed/logos/health-check.jpg', userId, pictureWidths.icon),
        carouselItems: zh
          ? ['匿名检测，隐私寄送', '线上问诊，当天回复', '会员享八折']
          : ['Anonymous tests, discreet delivery', 'Ask a doctor, same-day reply', '20% off for members'],
        status: 1,
      };
    },

    getGroupChatIsTakenOver: ({ groupId }) => ({ isTakenOver: support.isTakenOver(userIdOf(groupId) ?? 0) }),

    setGroupChatIsTakenOver({ groupId, isTakenOver }, context) {
      if (callerOf(context).userId !== SERVICE_USER_ID)
        throw permissionDenied('仅客服可操作', 'Only support staff can do this');
      support.takeOver(userIdOf(groupId) ?? 0, isTakenOver);
      return {};
    },

    getNewQaResponse({ question }, context) {
      support.answer(callerOf(context).userId, question);
      return {};
    },

    openingLines(_, context) {
      support.greet(callerOf(context).userId);
      return {};
    },
  };
}
