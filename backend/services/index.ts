/*
 * Connects the generated service definitions to their implementations on one router. Every factory
 * gets the same backend, so a change made through one service is visible to the others that read
 * the same state. The factories run once per registration, not per request.
 */
import type { ConnectRouter } from '@connectrpc/connect';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import * as sns from '@/api/schema/gen/sns/v1/sns_pb';
import { System } from '@/api/schema/gen/system/v1/system_pb';
import * as third from '@/api/schema/gen/third/v1/third_pb';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import * as user from '@/api/schema/gen/user/v1/user_pb';
import type { Backend } from '../backend';
import { registerImServices } from '../im/services';
import { albumPermissionService } from './albumPermission';
import { loginService } from './login';
import { productService } from './product';
import { snsSettingService } from './snsSetting';
import { systemService } from './system';
import { ossService, smsService, stsService } from './third';
import { onlineService } from './track';
import { userService } from './user';
import { userConnectService } from './userConnect';
import { userSettingService } from './userSetting';

/** All services of the gateway. Methods that a service leaves out answer "unimplemented". */
export function registerServices(router: ConnectRouter, backend: Backend): void {
  router.service(user.Login, loginService(backend));
  router.service(user.User, userService(backend));
  router.service(user.UserConnect, userConnectService(backend));
  router.service(user.UserSetting, userSettingService(backend));
  router.service(user.AlbumPermission, albumPermissionService(backend));
  router.service(sns.Setting, snsSettingService(backend));
  router.service(System, systemService(backend));
  router.service(third.Oss, ossService(backend));
  router.service(third.Sts, stsService(backend));
  // This factory also creates the limiters for sending codes. They live as long as this
  // registration, so registering again would start with empty counts.
  router.service(third.Sms, smsService(backend));
  router.service(Online, onlineService(backend));
  router.service(Product, productService(backend));
  // Adds its services to the same router by itself, instead of returning an implementation.
  registerImServices(router, backend);
}
