import { AppPlatform, System as service } from '@/api/schema/gen/system/v1/system_pb';
import { callApi, sendAction } from './callApi';

const system = service.method;

export const System = {
  checkAppVersion: (version: string) =>
    callApi(system.checkAppVersion, { platform: AppPlatform.ANDROID, version }),
  /**
   * Returns the partner banner of the Me tab. The call isn't retried, because the cached banner stays
   * visible.
   */
  getCooperationData: () =>
    callApi(system.getCooperationData, {}, { unanswered: 'fail without retry', cache: 'biz_partner' }),
  /** Returns whether an employee answers in this chat instead of the bot. */
  getGroupChatIsTakenOver: async (groupId: string) =>
    (await callApi(system.getGroupChatIsTakenOver, { groupId }))?.isTakenOver,
  setGroupChatIsTakenOver: (groupId: string, isTakenOver: boolean) =>
    callApi(system.setGroupChatIsTakenOver, { groupId, isTakenOver }),
  /** Asks the bot a question. The answer arrives as a chat message. */
  getNewQaResponse: (imUid: string, question: string) =>
    sendAction(system.getNewQaResponse, { question, imUid }, { unanswered: 'throw' }),
  openingLines: () => callApi(system.openingLines, {}),
};
