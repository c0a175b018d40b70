import { request } from 'node:http';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { User, UserSetting } from '@/api/schema/gen/user/v1/user_pb';
import { TestBackend } from '../testBackend';

let server: TestBackend;
beforeAll(async () => {
  server = await TestBackend.start();
});
afterAll(() => server.end());

const get = (path: string) => fetch(`${server.web}/${path}`);

test('streets continue on the neighbouring tile', async () => {
  const row = async (x: number, column: number) => {
    const tile = await get(`tiles/styles/qianlan-style/14/${x}/6694.jpg`);
    const image = sharp(Buffer.from(await tile.arrayBuffer())).extract({
      left: column,
      top: 0,
      width: 1,
      height: 256,
    });
    return image.greyscale().raw().toBuffer();
  };
  const [right, left] = [await row(13720, 255), await row(13721, 0)];
  const apart = right.filter((value, n) => Math.abs(value - left[n]!) > 24).length;
  expect(apart).toBeLessThan(12);
  expect(new Set(right).size).toBeGreaterThan(5);
}, 30_000);

test('tiles are available in high resolution, at the highest zoom level, and with names in the requested language', async () => {
  const tile = async (place: string, language: string) => {
    const headers = { 'accept-language': language };
    const answer = await fetch(`${server.web}/tiles/styles/shenlan-style/${place}.jpg`, { headers });
    return Buffer.from(await answer.arrayBuffer());
  };
  const [zh, en] = [await tile('14/13719/6693@2x', 'zh-CN'), await tile('14/13719/6693@2x', 'en')];
  expect(await sharp(zh).metadata()).toMatchObject({ width: 512, height: 512 });
  expect(zh.equals(en)).toBe(false);
  expect(await sharp(await tile('20/878048/428384', 'en')).metadata()).toMatchObject({ width: 256 });
}, 30_000);

test('both place searches find cities and places nearby', async () => {
  const china = async (keyWord: string) => {
    const postStr = encodeURIComponent(JSON.stringify({ keyWord, pointLonlat: '121.0,31.2' }));
    const answer = await get(`search/v2/search?postStr=${postStr}&type=query&tk=x`);
    return ((await answer.json()) as { pois: { name: string; lonlat: string }[] }).pois;
  };
  expect((await china('门')).length).toBe(10);
  expect((await china('深圳'))[0]).toMatchObject({
    name: '深圳',
    lonlat: expect.stringMatching(/^114\.\d+,22\.\d+$/),
  });

  const abroad = async (textQuery: string) => {
    const locationBias = { circle: { center: { latitude: 51.5, longitude: 0 } } };
    const body = JSON.stringify({ textQuery, locationBias });
    const answer = await fetch(`${server.web}/search/v1/places:searchText`, { method: 'POST', body });
    type Found = { displayName: { text: string }; location: { latitude: number } };
    return ((await answer.json()) as { places: Found[] }).places[0]!;
  };
  expect((await abroad('door')).location.latitude).toBeCloseTo(51.5, 1);
  expect(await abroad('são pau')).toMatchObject({ displayName: { text: 'São Paulo' } });
});

test.each([
  ['zh-CN,zh;q=0.9,en;q=0.8', 'zh', '隐私政策'],
  ['en', 'en', 'Privacy Policy'],
  ['de-DE,de;q=0.9,en;q=0.8,zh;q=0.5', 'en', 'Privacy Policy'],
])('the website for the languages %s is in %s only', async (languages, language, title) => {
  const read = async (path: string) => {
    const response = await fetch(`${server.web}/www/${path}`, { headers: { 'accept-language': languages } });
    return response.text();
  };
  for (const path of ['', 'terms/privacy.html', 'user/1']) {
    const text = await read(path);
    expect(text).toContain(`<html lang="${language}">`);
    expect(/\p{Script=Han}/u.test(text)).toBe(language === 'zh');
  }
  expect(await read('')).toContain(`<a href="/terms/privacy.html">${title}</a>`);
  expect(await read('terms/privacy.html')).toContain(`<h1>${title}</h1>`);
});

/** The text of the web page for a shared user. */
async function sharedPageOf(sourceId: number): Promise<string> {
  const { url } = await server.client(User, server.createUser().token).shareUser({ sourceId });
  return (await get(url.replace('https://www.quon.test', 'www'))).text();
}

test('names and texts can’t add HTML code to a shared page', async () => {
  const { id } = server.createUser();
  server.backend.users.patchProfile(id, { nickname: '<script>alert(1)</script>', intro: '"><img src=x>' });
  const text = await sharedPageOf(id);
  expect(text).not.toContain('<script>');
  expect(text).not.toContain('<img src=x>');
  expect(text).toContain('alert(1)');
});

test('the website shows a user only with the key from the shared link, and never a hidden user', async () => {
  const [ann, ben] = ['Ann', 'Ben'].map((nickname) => {
    const person = server.createUser();
    server.backend.users.patchProfile(person.id, { nickname });
    return person;
  }) as [{ id: number; token: string }, { id: number; token: string }];
  expect(await sharedPageOf(ann.id)).toContain('<h1>Ann</h1>');
  await server.client(UserSetting, ben.token).updateUserSetting({ hiddenNearby: true });
  const pages = [await sharedPageOf(ben.id)];
  for (const id of [ann.id, ben.id, 999_999]) pages.push(await (await get(`www/user/${id}`)).text());
  const withoutId = pages.map((page) => page.replace(/id=\d+/, ''));
  expect(new Set(withoutId).size).toBe(1);
  expect(withoutId[0]).not.toMatch(/Ann|Ben/);
});

test('a shared post keeps its paragraphs on the web page, and the preview cuts no emoji in two', async () => {
  const { token } = server.createUser();
  const content = `Good morning\n\n${'a'.repeat(44)}🇹🇷!`;
  const { postId } = await server.client(Post, token).publish({ content });
  await server.control('review', { kind: 'post', id: postId, approved: true });
  const shared = await server.client(Post, token).sharePost({ postId });
  expect(shared.content).toBe(content.slice(0, -5));
  const html = await (await get(shared.url.replace('https://www.quon.test', 'www'))).text();
  expect(html).toMatch(/<p>Good morning<\/p>\s*<p>a+🇹🇷!<\/p>/);
});

test('the web page of a shared video opens it as a video in the app', async () => {
  const { token } = server.createUser();
  const path = 'seed/videos/brook.mp4';
  const video = { videoUrl: path, coverUrl: 'seed/photos/brook-cover.jpg', videoDuration: 5 };
  const { postId } = await server.client(Post, token).publish({ content: 'Listen', video });
  await server.control('review', { kind: 'post', id: postId, approved: true });
  const { url } = await server.client(Post, token).sharePost({ postId });
  const text = await (await get(url.replace('https://www.quon.test', 'www'))).text();
  expect(text).toContain(`quonapp://post/video?id=${postId}`);
});

test('websites in the same browser can’t use the controls', async () => {
  const send = (headers: object) =>
    new Promise<number>((resolve) => {
      const url = `${server.web}/control/no-faults`;
      request(url, { method: 'POST', headers: { ...headers } }, (answer) =>
        resolve(answer.statusCode ?? 0),
      ).end();
    });
  expect(await send({ origin: 'https://evil.example' })).toBe(403);
  expect(await send({ host: 'rebound.example' })).toBe(403);
  expect(await send({ via: '1.1 quon-host' })).toBe(403);
  expect(await send({})).toBe(200);
});
