/*
 * Reads the website of a running test backend over HTTP, without an account. Shared pages are
 * reached as a user would reach them: the API returns a URL with its key, and the test requests
 * that URL from the local server. One backend serves all the tests, so each test creates its own
 * users and posts.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { User, UserSetting } from '@/api/schema/gen/user/v1/user_pb';
import { TestBackend, type TestUser } from '../../testBackend';

let server: TestBackend;
beforeAll(async () => {
  server = await TestBackend.start();
});
afterAll(() => server.end());

const get = (path: string, headers = {}) => fetch(`${server.web}/www/${path}`, { headers });

describe('the website', () => {
  // The position in the header decides, not the `q` value. In the last case, `de` isn't supported
  // and `en` comes before `zh`, so the page is in English.
  test.each([
    { languages: 'zh-CN,zh;q=0.9,en;q=0.8', language: 'zh', title: '隐私政策' },
    { languages: 'en', language: 'en', title: 'Privacy Policy' },
    { languages: 'de-DE,de;q=0.9,en;q=0.8,zh;q=0.5', language: 'en', title: 'Privacy Policy' },
  ])(
    'is in the language $language for a browser that accepts $languages',
    async ({ languages, language, title }) => {
      const readPage = async (path: string) => (await get(path, { 'accept-language': languages })).text();
      for (const path of ['', 'terms/privacy.html', 'user/1']) {
        const html = await readPage(path);
        expect(html).toContain(`<html lang="${language}">`);
        // Checks both directions: an English page must not contain a single Chinese character.
        expect(/\p{Script=Han}/u.test(html)).toBe(language === 'zh');
      }
      expect(await readPage('')).toContain(`<a href="/terms/privacy.html">${title}</a>`);
      expect(await readPage('terms/privacy.html')).toContain(`<h1>${title}</h1>`);
    },
  );
});

/**
 * Shared URLs begin with the public origin of the website. Without it, the path and the key go to
 * the test server.
 */
const readSharedPage = async (url: string) => (await get(url.replace('https://www.quon.test/', ''))).text();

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
    // The intro starts with `">`, which would close an attribute and its tag if it weren't
    // escaped.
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
    // Shows that a valid key does reveal a visible user. Without this, the comparisons below would
    // also pass if every page were the general one.
    expect(await shareUser(visible.id)).toContain('<h1>Ann</h1>');

    // The general page still contains the requested id in its app link, which is the only
    // permitted difference.
    const withoutIds = (html: string) => html.replace(/id=\d+/, '');
    const readWithoutKey = async (id: number) => withoutIds(await (await get(`user/${id}`)).text());
    const pageOfMissingUser = await readWithoutKey(999_999);
    expect(pageOfMissingUser).toContain('<h1>Quon</h1>');
    expect(await readWithoutKey(visible.id)).toBe(pageOfMissingUser);
    expect(await readWithoutKey(hidden.id)).toBe(pageOfMissingUser);
    // Here the key is valid, so it's the user's setting that hides the profile.
    expect(withoutIds(await shareUser(hidden.id))).toBe(pageOfMissingUser);
  });
});

describe('the web page of a shared post', () => {
  async function sharePost(post: object): Promise<{ postId: number; preview: string; html: string }> {
    const client = server.client(Post, server.createUser().token);
    const { postId } = await client.publish(post);
    // The page is read as a stranger, so the post is approved before it's shared.
    server.approve('post', postId);
    const { url, content } = await client.sharePost({ postId });
    return { postId, preview: content, html: await readSharedPage(url) };
  }

  test('keeps the paragraphs of the post', async () => {
    const { html } = await sharePost({ content: 'Good morning\n\nEverybody' });
    expect(html).toMatch(/<p>Good morning<\/p>\s*<p>Everybody<\/p>/);
  });

  test('has a preview text that doesn’t end in the middle of an emoji', async () => {
    // This is 12 + 2 + 44 = 58 UTF-16 units long. The flag takes 4 more, so a cut after 59, 60 or
    // 61 units would split it. The preview must drop the whole flag instead.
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
