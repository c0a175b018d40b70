import { create } from '@bufbuild/protobuf';
import { Code, ConnectError } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, vi } from 'vitest';
import { Club } from '@/api/schema/gen/club/v1/club_pb';
import { Post, PostVideoSchema, type PublishPostReq } from '@/api/schema/gen/feed/v1/feed_pb';
import { Oss, Sts } from '@/api/schema/gen/third/v1/third_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { createDeferred } from '@/app/createDeferred';
import { navigator } from '@/app/navigation/Navigator';
import type { Services } from '@/app/services';
import { stubUploads } from '@/media/upload/fakeUploads';
import { startTestApp } from '@/test/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import type { PostDraft } from './PostDraft';
import { type LeaveChoice, PublishController } from './PublishController';
import { publishProgress } from './publishProgress';

/** The signed-in user. */
export const USER_ID = 7;

export const refusal = new ConnectError('内容违规', Code.InvalidArgument);
export const unavailable = new ConnectError('', Code.Unavailable);

export class FakePostServer {
  readonly published: PublishPostReq[] = [];
  readonly ownPosts: object[] = [];
  /** While this is set, each request to publish a post fails. */
  error?: ConnectError;

  publish(request: PublishPostReq): { postId: number } {
    if (this.error) throw this.error;
    this.published.push(request);
    return { postId: 99 };
  }
}

/** For tests: starts the app with a fake server, on a phone whose position was updated just now. */
export async function startPublishing({ bans = [] }: { bans?: object[] } = {}) {
  const server = new FakePostServer();
  const { services } = await startTestApp({
    replies: { profile: { userId: USER_ID, imUid: `quon-${USER_ID}` } },
    preferences: {
      token: crypto.randomUUID(),
      location_latitude: 31.2,
      location_longtitude: 121.4,
      location_time: Math.floor(Date.now() / 1000),
    },
    backEnd: (router) => {
      router.service(User, { getBanInfoList: () => ({ list: bans }) });
      router.service(Oss, {});
      router.service(Club, { getClubDetail: ({ clubId }) => ({ clubId, name: '月下酒窖' }) });
      router.service(Sts, {
        getAliCredential: () => ({
          accessKeyId: 'id',
          accessKeySecret: 'secret',
          securityToken: 'token',
          expiration: '2999-01-01T00:00:00Z',
        }),
      });
      router.service(Post, {
        publish: (request) => server.publish(request),
        getListBySelf: () => ({ list: server.ownPosts }),
        getDetail: () => ({ sourceId: 99, content: server.published.at(-1)?.content }),
      });
    },
  });
  return {
    services,
    server,
    addPhoto: (content: string) => services.device.gallery.add(new Blob([content], { type: 'image/jpeg' })),
    openPage: (options?: PageOptions) => openPage(services, options),
  };
}

interface PageOptions {
  /** The place where the user checks in. */
  placeId?: number;
  /** What the user chooses when they leave the page with an unsent post. By default, they stay. */
  leaveChoice?: LeaveChoice | Promise<LeaveChoice>;
}

/** Opens a new publish page, and waits until it has restored the stored draft. */
async function openPage(services: Services, { placeId, leaveChoice }: PageOptions = {}) {
  const draftRestored = createDeferred();
  // The page reads the gallery only after it has restored the draft, so this call shows that the draft is
  // restored.
  vi.spyOn(services.device.gallery, 'list').mockImplementationOnce(async () => {
    draftRestored.resolve();
    return [];
  });
  const close = vi.fn(() => page.close());
  const links = { close, confirmLeave: async () => leaveChoice };
  const page = new PublishController(services, new AbortController().signal, placeId, links);
  const disposers = page.ready();
  await draftRestored.promise;
  const leave = async () => {
    await page.leave();
    for (const dispose of disposers) dispose();
  };
  return { page, draft: page.draft, close, leave };
}

/**
 * Adds a video to a post as if the user had trimmed it. Returns the paths of the trimmed video and its cover.
 */
export async function addTrimmedVideo({ device }: Services, draft: PostDraft) {
  const video = await device.gallery.add(new Blob(['video'], { type: 'video/mp4' }));
  const { path: videoUrl } = await device.files.add(new Blob(['clip']));
  const { path: coverUrl } = await device.files.add(new Blob(['cover']));
  draft.setVideo(video, create(PostVideoSchema, { videoUrl, coverUrl }));
  return { videoUrl, coverUrl };
}

/** Fills the phone's storage. New values are then lost when the app closes. */
export function fillStorage({ store }: Services): void {
  const setString = store.setString.bind(store);
  vi.spyOn(store, 'setString').mockImplementation(async (key, value) => {
    await setString(key, value);
    return false;
  });
}

/** Waits until no post is being published. Some posts may have failed. */
export const waitUntilIdle = () => vi.waitFor(() => expect(publishProgress.isActive).toBe(false));

/** Call this once in each test file that opens publish pages. */
export function setUpPublishTests(): void {
  beforeEach(() => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
    stubUploads();
    overlay.closeToast();
    void navigator.openLayer({ kind: 'page', view: () => null });
  });
  afterEach(() => {
    for (const layer of navigator.openLayers) navigator.close(layer);
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
    vi.useRealTimers();
  });
}
