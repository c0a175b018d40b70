import { request } from 'node:http';
import sharp from 'sharp';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { User, UserSetting } from '@/api/schema/gen/user/v1/user_pb';
import { TestBackend, type TestUser } from '../testBackend';
import { drawInWorker } from '../tiles/drawInWorker';

let server: TestBackend;
beforeAll(async () => {
  server = await TestBackend.start();
});
afterAll(() => server.end());

const get = (path: string, headers = {}) => fetch(`${server.web}/${path}`, { headers });

describe('a map tile', () => {
  /** The first tile starts the process that draws tiles, which takes a few seconds on a slow machine. */
  const timeout = 30_000;
  const LIGHT = 'qianlan-style';
  const DARK = 'shenlan-style';

  async function loadTile(style: string, place: string, language = 'zh-CN'): Promise<Buffer> {
    const response = await get(`tiles/styles/${style}/${place}.jpg`, { 'accept-language': language });
    return Buffer.from(await response.arrayBuffer());
  }

  test('continues the streets of the tile next to it', { timeout }, async () => {
    const readColumn = async (tile: Buffer, left: number) =>
      sharp(tile).extract({ left, top: 0, width: 1, height: 256 }).greyscale().raw().toBuffer();
    const rightEdge = await readColumn(await loadTile(LIGHT, '14/13720/6694'), 255);
    const leftEdge = await readColumn(await loadTile(LIGHT, '14/13721/6694'), 0);
    const differentPixels = rightEdge.filter((value, row) => Math.abs(value - leftEdge[row]!) > 24);
    expect(differentPixels.length).toBeLessThan(12);
    // Both edges would also match if there were no streets.
    expect(new Set(rightEdge).size).toBeGreaterThan(5);
  });

  test('has twice as many pixels for high-resolution screens', { timeout }, async () => {
    expect(await sharp(await loadTile(DARK, '14/13719/6693')).metadata()).toMatchObject({ width: 256 });
    expect(await sharp(await loadTile(DARK, '14/13719/6693@2x')).metadata()).toMatchObject({ width: 512 });
  });

  test.each([
    { header: 'zh-CN', language: 'zh' as const },
    { header: 'en', language: 'en' as const },
  ])(
    'has names in the language that the request’s header asks for: $header',
    { timeout },
    async ({ header, language }) => {
      const loaded = await loadTile(DARK, '14/13719/6693', header);
      const tile = { style: 'dark' as const, z: 14, x: 13719, y: 6693, pixelRatio: 1 as const };
      const expected = await drawInWorker({ ...tile, language });
      expect(loaded.equals(expected)).toBe(true);
    },
  );

  test('can be loaded at the highest zoom level', { timeout }, async () => {
    expect(await sharp(await loadTile(DARK, '20/878048/428384')).metadata()).toMatchObject({ width: 256 });
  });
});

describe('the place search in China', () => {
  async function search(keyWord: string): Promise<{ name: string; lonlat: string }[]> {
    const postStr = encodeURIComponent(JSON.stringify({ keyWord, pointLonlat: '121.0,31.2' }));
    const response = await get(`search/v2/search?postStr=${postStr}&type=query&tk=x`);
    return ((await response.json()) as { pois: { name: string; lonlat: string }[] }).pois;
  }

  test('finds a city', async () => {
    const [first] = await search('深圳');
    expect(first).toMatchObject({ name: '深圳', lonlat: expect.stringMatching(/^114\.\d+,22\.\d+$/) });
  });

  test('returns nearby places if the search field is empty', async () => {
    // The place search requires a keyword, so the app sends this word if the field is empty.
    expect(await search('门')).toHaveLength(10);
  });
});

describe('the place search outside China', () => {
  interface FoundPlace {
    displayName: { text: string };
    location: { latitude: number };
  }

  async function search(textQuery: string): Promise<FoundPlace[]> {
    const locationBias = { circle: { center: { latitude: 51.5, longitude: 0 } } };
    const body = JSON.stringify({ textQuery, locationBias });
    const response = await fetch(`${server.web}/search/v1/places:searchText`, { method: 'POST', body });
    return ((await response.json()) as { places: FoundPlace[] }).places;
  }

  test('finds a city by the beginning of its name, ignoring accents and case', async () => {
    expect((await search('são pau'))[0]).toMatchObject({ displayName: { text: 'São Paulo' } });
  });

  test('returns nearby places if the search field is empty', async () => {
    // The place search requires a keyword, so the app sends this word if the field is empty.
    const places = await search('door');
    expect(places).toHaveLength(10);
    for (const { location } of places) expect(location.latitude).toBeCloseTo(51.5, 1);
  });
});

describe('the website', () => {
  test.each([
    { languages: 'zh-CN,zh;q=0.9,en;q=0.8', language: 'zh', title: '隐私政策' },
    { languages: 'en', language: 'en', title: 'Privacy Policy' },
    { languages: 'de-DE,de;q=0.9,en;q=0.8,zh;q=0.5', language: 'en', title: 'Privacy Policy' },
  ])(
    'is in the language $language for a browser that accepts $languages',
    async ({ languages, language, title }) => {
      const readPage = async (path: string) =>
        (await get(`www/${path}`, { 'accept-language': languages })).text();
      for (const path of ['', 'terms/privacy.html', 'user/1']) {
        const html = await readPage(path);
        expect(html).toContain(`<html lang="${language}">`);
        expect(/\p{Script=Han}/u.test(html)).toBe(language === 'zh');
      }
      expect(await readPage('')).toContain(`<a href="/terms/privacy.html">${title}</a>`);
      expect(await readPage('terms/privacy.html')).toContain(`<h1>${title}</h1>`);
    },
  );
});

const readSharedPage = async (url: string) => (await get(url.replace('https://www.quon.test', 'www'))).text();

describe('the web page of a shared profile', () => {
  function createUser(nickname: string, intro = ''): TestUser {
    const user = server.createUser();
    server.backend.users.patchProfile(user.id, { nickname, intro });
    return user;
  }

  async function shareUser(sourceId: number): Promise<string> {
    const { url } = await server.client(User, server.createUser().token).shareUser({ sourceId });
    return readSharedPage(url);
  }

  test('shows the user’s name and text, but doesn’t run HTML in them', async () => {
    const { id } = createUser('<script>alert(1)</script>', '"><img src=x>');
    const html = await shareUser(id);
    expect(html).toContain('alert(1)');
    expect(html).not.toContain('<script>');
    expect(html).not.toContain('<img src=x>');
  });

  test('looks the same for hidden users, unknown users and links without their secret key', async () => {
    const visible = createUser('Ann');
    const hidden = createUser('Ben');
    await server.client(UserSetting, hidden.token).updateUserSetting({ hiddenNearby: true });
    expect(await shareUser(visible.id)).toContain('<h1>Ann</h1>');

    const withoutIds = (html: string) => html.replace(/id=\d+/, '');
    const readWithoutKey = async (id: number) => withoutIds(await (await get(`www/user/${id}`)).text());
    const pageOfMissingUser = await readWithoutKey(999_999);
    expect(pageOfMissingUser).toContain('<h1>Quon</h1>');
    expect(await readWithoutKey(visible.id)).toBe(pageOfMissingUser);
    expect(await readWithoutKey(hidden.id)).toBe(pageOfMissingUser);
    expect(withoutIds(await shareUser(hidden.id))).toBe(pageOfMissingUser);
  });
});

describe('the web page of a shared post', () => {
  async function sharePost(post: object): Promise<{ postId: number; preview: string; html: string }> {
    const client = server.client(Post, server.createUser().token);
    const { postId } = await client.publish(post);
    server.approve('post', postId);
    const { url, content } = await client.sharePost({ postId });
    return { postId, preview: content, html: await readSharedPage(url) };
  }

  test('keeps the paragraphs of the post', async () => {
    const { html } = await sharePost({ content: 'Good morning\n\nEverybody' });
    expect(html).toMatch(/<p>Good morning<\/p>\s*<p>Everybody<\/p>/);
  });

  test('has a preview text that doesn’t end in the middle of an emoji', async () => {
    const beginning = `Good morning\n\n${'a'.repeat(44)}`;
    const { preview } = await sharePost({ content: `${beginning}🇹🇷!` });
    expect(preview).toBe(beginning);
  });

  test('links to the app’s video player if the post has a video', async () => {
    const video = {
      videoUrl: 'seed/videos/brook.mp4',
      coverUrl: 'seed/photos/brook-cover.jpg',
      videoDuration: 5,
    };
    const { postId, html } = await sharePost({ content: 'Listen', video });
    expect(html).toContain(`quonapp://post/video?id=${postId}`);
  });
});

describe('the developer commands of the web server', () => {
  /** Sends a request with headers that `fetch` doesn't allow. */
  const statusWith = (headers: Record<string, string>) =>
    new Promise<number | undefined>((resolve, reject) => {
      request(`${server.web}/control/no-faults`, { method: 'POST', headers }, (response) =>
        resolve(response.resume().statusCode),
      )
        .on('error', reject)
        .end();
    });

  test('can be used from localhost', async () => {
    expect(await statusWith({})).toBe(200);
  });

  test.each([
    ['a website in the same browser', { origin: 'https://evil.example' }],
    ['a website whose domain resolves to localhost', { host: 'rebound.example' }],
    ['the app, for example through the URL of a picture', { via: '1.1 quon-host' }],
  ])('can’t be used by %s', async (_, headers) => {
    expect(await statusWith(headers)).toBe(403);
  });
});
