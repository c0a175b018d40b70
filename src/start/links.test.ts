/*
 * Checks which layer a link puts on the navigator's stack, feeding links to openAppLink, to
 * openOutsideLink and to the link service of a started test app. The navigator is shared, so a
 * hook resets it to one root layer before each test, and assertions count layers or read the top
 * one from there. Some links open synchronously; others wait for the server or a dialog's answer,
 * so those tests race, poll or let a timer pass.
 */
import { Code, ConnectError } from '@connectrpc/connect';
import { when } from 'mobx';
import { beforeEach, describe, expect, it } from 'vitest';
import { Club } from '@/api/schema/gen/club/v1/club_pb';
import { parseAppLink } from '@/app/links/AppLink';
import { navigator } from '@/app/navigation/Navigator';
import type { RouteName } from '@/app/navigation/routeTable';
import { t } from '@/app/texts/texts';
import { startTestApp } from '@/test/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { openAppLink } from './openAppLink';
import { openOutsideLink } from './openOutsideLink';

const load = async () => ({ default: () => null });
/**
 * Registered even where a test expects nothing to open, such as /login_init_profile: a refusal
 * then comes from the link rules and not from a missing page.
 */
const linkedRoutes: RouteName[] = [
  '/community_post_image',
  '/community_post_video',
  '/convo_calling_done',
  '/convo_convo_person',
  '/convo_message_fans',
  '/login_init_profile',
  '/me_coin_history',
  '/me_vip_center',
  '/me_vip_pop',
  '/nearby_club_index',
  '/nearby_club_update',
  '/other_common_website',
  '/user_user_home',
];

beforeEach(async () => {
  navigator.pages.register([{ name: '/', load }, ...linkedRoutes.map((name) => ({ name, load }))]);
  await navigator.replaceAll('/');
});

/** Opens a trusted link, and returns the layer that is on top immediately afterwards. */
const openInApp = (text: string, isVip = false) => {
  // Not awaited, because the top layer is read in the same tick. This suits only links that open
  // their route before the first real wait, which club/create doesn't.
  void openAppLink(parseAppLink(text)!, isVip);
  return navigator.top;
};

/** Waits until a link has opened a page or a dialog, or has been ignored. */
const untilHandled = (opening: Promise<void>) =>
  Promise.race([opening, when(() => navigator.openLayers.length > 1)]);

describe('an app link', () => {
  // An address is looked up whole first and then by its host: post/video has its own entry, while
  // user/anything falls back to user. Empty expected props match any props object.
  it.each<[link: string, name: RouteName, props: object]>([
    ['quonapp://post/video?id=12', '/community_post_video', { postId: 12 }],
    ['quonapp://post?id=12', '/community_post_image', { postId: 12 }],
    ['quonapp://user/anything?id=5', '/user_user_home', { userId: 5 }],
    ['quonapp://club?id=3', '/nearby_club_index', { clubId: 3 }],
    ['quonapp://spotilight?id=4', '/convo_calling_done', { callId: 4 }],
    ['quonapp://spark/record', '/me_coin_history', {}],
    ['quonapp://convo/fans', '/convo_message_fans', {}],
    ['quonapp://convo/chat?imid=quon-8', '/convo_convo_person', { channelID: 'quon-8' }],
    ['https://example.org/a?b=c', '/other_common_website', { title: '', url: 'https://example.org/a?b=c' }],
  ])('%s opens %s', (link, name, props) => {
    expect(openInApp(link)).toMatchObject({ name, props });
  });

  // The id abc becomes NaN and a missing id becomes 0, so both fail the check for a positive
  // integer. The lookup is case-sensitive, which rules out Post, and constructor finds no entry
  // because neither Object.hasOwn nor the Map sees inherited members.
  it.each([
    'quonapp://post?id=abc',
    'quonapp://post',
    'quonapp://Post?id=12',
    'quonapp://convo/chat',
    'quonapp://setting/unknown',
    'quonapp://constructor?id=1',
    'wx123://post?id=12',
  ])('%s opens nothing', async (link) => {
    await untilHandled(openAppLink(parseAppLink(link)!, false));
    expect(navigator.openLayers).toHaveLength(1);
  });

  it('to the membership page shows a membership offer to users who aren’t members', () => {
    expect(openInApp('quonapp://setting/vip', true)?.name).toBe('/me_vip_center');
    expect(openInApp('quonapp://setting/vip')?.name).toBe('/me_vip_pop');
  });

  it('to a profile replaces the open page of another profile', () => {
    openInApp('quonapp://user?id=5');
    openInApp('quonapp://user?id=6');
    // The root layer has no userId, hence undefined; 5 is gone because both links lead to the same
    // route and the second takes its place.
    expect(navigator.openLayers.map(({ props }) => props.userId)).toEqual([undefined, 6]);
  });
});

describe('a link from another app or a website', () => {
  // Both bare route names are registered but don't match the pattern for the user's own pages. The
  // club/create link is refused by its address, the https links by their scheme.
  it.each([
    '/login_init_profile',
    '/',
    'quonapp://club/create?id=3',
    'https://www.quon.TEST/post/8',
    'https://example.org/',
  ])('%s opens nothing', async (link) => {
    // Supplies a place, so that a club/create link that got through would open the form and raise
    // the layer count.
    const getClubDetail = () => ({ name: '蓝' });
    await startTestApp({ backEnd: (router) => router.service(Club, { getClubDetail }) });
    await untilHandled(openOutsideLink(link, false));
    expect(navigator.openLayers).toHaveLength(1);
  });

  type Source = 'website' | 'WeChat message';
  it.each<[link: string, source: Source, route: RouteName]>([
    ['quonapp://user?id=7', 'website', '/user_user_home'],
    ['quonapp://convo/chat?imid=quon-7', 'website', '/convo_convo_person'],
    ['user?id=7 ', 'WeChat message', '/user_user_home'],
  ])('%s from a %s opens only after the user has agreed', async (link, source, route) => {
    const { services, openLink } = await startTestApp();
    // Links are held back until this call, so without it no question would appear.
    services.links.onRootOpened();
    const answerQuestion = async (hasAgreed: boolean) => {
      if (source === 'website') openLink(link);
      else services.links.openWeChatExtMsg(link);
      expect(navigator.currentRouteName).toBe('/');
      navigator.close(undefined, hasAgreed);
      // The opening resumes in promise callbacks, which run before this timer fires.
      await new Promise((resolve) => setTimeout(resolve));
      return navigator.currentRouteName;
    };
    // Refusal comes first because it leaves the root page open, which the second round expects at
    // its start.
    expect(await answerQuestion(false)).toBe('/');
    expect(await answerQuestion(true)).toBe(route);
  });
});

describe('the app', () => {
  it('opens only the latest of several links that arrive while the app starts', async () => {
    const { services, openLink } = await startTestApp();
    // Both links arrive before onRootOpened, so they are held, and 6 displaces 5.
    openLink('quonapp://user?id=5');
    services.links.handlePushClick({ data: '{"link":"quonapp://user?id=6"}' });
    expect(navigator.currentRouteName).toBe('/');
    services.links.onRootOpened();
    expect(navigator.openLayers).toHaveLength(2);
    expect(navigator.top?.props).toEqual({ userId: 6 });
  });

  it('ignores a notification with damaged data', async () => {
    const { services } = await startTestApp();
    services.links.onRootOpened();
    services.links.handlePushClick({ data: 'not JSON' });
    expect(navigator.currentRouteName).toBe('/');
  });

  it('waits until the user has closed a mandatory dialog before it opens a link', async () => {
    const { services, openLink } = await startTestApp();
    services.links.onRootOpened();
    void navigator.openLayer({ kind: 'dialog', barrierDismissible: false, closesOnBack: false });
    const update = navigator.top;
    openLink('/me_coin_history');
    services.links.handlePushClick({ link: 'quonapp://user?id=6' });
    expect(navigator.top).toBe(update);
    navigator.close();
    expect(navigator.top?.props).toEqual({ userId: 6 });
  });

  it('ignores a tap on a notification that belongs to another account', async () => {
    const { services } = await startTestApp({
      preferences: { token: 'token-7' },
      replies: { profile: { userId: 7, imUid: 'quon-7' } },
    });
    services.links.onRootOpened();
    // The link's "to" value must equal the account's imUid, here quon-7, so only the second tap
    // opens the chat.
    const tap = (to: string) => {
      const link = `quonapp://convo/chat?imid=quon-5&type=1&to=${to}`;
      services.links.handleNotificationTap(JSON.stringify({ link }));
      return navigator.currentRouteName;
    };
    expect(tap('quon-8')).toBe('/');
    expect(tap('quon-7')).toBe('/convo_convo_person');
  });
});

describe('a link to the edit form of a place that was rejected in the review', () => {
  const openForm = () => openAppLink(parseAppLink('quonapp://club/create?id=3')!, false);

  it('opens the form with the place’s data from the server', async () => {
    await startTestApp({
      backEnd: (router) => router.service(Club, { getClubDetail: () => ({ name: '蓝' }) }),
    });
    void openForm();
    // Polls because the form opens only after the server's reply.
    await expect.poll(() => navigator.top?.props).toMatchObject({ clubInfo: { name: '蓝' }, isCreate: true });
  });

  it('shows an error instead of the form if the place can’t be loaded', async () => {
    const getClubDetail = () => {
      throw new ConnectError('Deadline exceeded', Code.DeadlineExceeded);
    };
    await startTestApp({ backEnd: (router) => router.service(Club, { getClubDetail }) });
    // Awaiting also shows that the failed request doesn't reject here: it ends without a place, so
    // the form is skipped.
    await openForm();
    expect(navigator.currentRouteName).toBe('/');
    expect(overlay.toast?.text).toBe(t('requestTimedOut'));
  });
});
