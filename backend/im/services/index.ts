/*
 * Connects the generated service definitions to their implementations on one Connect router. Four
 * of the implementations get the same backend and so work on shared state; the one for Text gets
 * nothing, because its answer is constant.
 */
import type { ConnectRouter } from '@connectrpc/connect';
import { Channel, Conversation, Message, User } from '@/api/schema/gen/im/v1/im_pb';
import { Text } from '@/api/schema/gen/imrisk/v1/imrisk_pb';
import type { Backend } from '../../backend';
import { channelService } from './channel';
import { conversationService } from './conversation';
import { imageCheckService } from './imageCheck';
import { messageService } from './message';
import { userService } from './user';

export function registerImServices(router: ConnectRouter, backend: Backend): void {
  router.service(Message, messageService(backend));
  router.service(User, userService(backend));
  router.service(Conversation, conversationService(backend));
  router.service(Channel, channelService(backend));
  router.service(Text, imageCheckService());
}
