/*
 * Opens the device and joins the result with the imported device modules and the map tiles into
 * one object on `window`. The assignment is the last statement and runs only after the awaited
 * `openDevice()` has resolved, so a script that finds `device` in `window` can use the whole
 * object at once.
 */
import { BackButton } from '@/device/backButton';
import { chooseFiles } from '@/device/chooseFiles';
import { copyText } from '@/device/clipboard';
import { dropDeadConnections, networkKinds } from '@/device/connectivity';
import { openDevice } from '@/device/device';
import { display } from '@/device/display';
import * as fileTransfers from '@/device/fileTransfers';
import * as http from '@/device/http';
import { readDeviceModel } from '@/device/info';
import { createMediaUrl } from '@/device/mediaFile';
import { Notifications } from '@/device/notifications';
import { outsideApps } from '@/device/outsideApps';
import { singleInstance } from '@/device/singleInstance';
import { openSocket } from '@/device/socket';
import { openTable } from '@/device/storage/Table';
import * as videos from '@/device/videos/videos';
import { playSound } from '@/device/voice/playSound';
import { mapTiles } from '@/ui_kit/map/mapTiles';

/** The device layer without the app, for tests that run in this page. */
const exposed = {
  ...(await openDevice()),
  BackButton,
  chooseFiles,
  Notifications,
  copyText,
  createMediaUrl,
  display,
  dropDeadConnections,
  fileTransfers,
  http,
  mapTiles,
  networkKinds,
  openSocket,
  openTable,
  outsideApps,
  playSound,
  readDeviceModel,
  singleInstance,
  videos,
};

declare global {
  interface Window {
    /**
     * Derived from the object itself, so a module that is added there is also typed in the
     * `page.evaluate` callbacks of the tests.
     */
    device: typeof exposed;
  }
}
window.device = exposed;
