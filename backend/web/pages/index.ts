import { ANYBODY, type User } from '../../accounts/users';
import type { Backend } from '../../backend';
import { type Language, languageOf } from '../../formatting';
import { pictureWidths } from '../../media/media';
import { isReachable } from '../../people/userStatus';
import { maySee } from '../../posts/permissions';
import { coverOf } from '../../posts/posts';
import { HttpError, type HttpRequest } from '../http';
import { isShared, type SharedKind } from '../sharedPages';
import { html, type Markup, page } from './html';
import { type Bilingual, terms } from './terms';

/** The product's website: the home page, the terms, and pages that users share. */
export function pages({ backend, request, response, path, query }: HttpRequest): void {
  const [kind = '', name = ''] = path.split('/');
  const language = readerLanguage(request.headers['accept-language']);
  const findPage = () => {
    if (kind === '') return home(language);
    if (kind === 'terms') return termsPage(name.replace(/\.html$/, ''), language);
    if (!isSharedKind(kind)) return undefined;
    return shared(backend, kind, Number(name), query.get('key'), language);
  };
  const content = findPage();
  if (!content) throw new HttpError(404, 'No such page');
  const headers = { 'content-type': 'text/html; charset=utf-8', vary: 'accept-language' };
  response.writeHead(200, headers).end(content.text);
}

/** The first language in the Accept-Language header that the website supports. */
const readerLanguage = (header = ''): Language => languageOf(header.match(/\b(zh|en)\b/)?.[0] ?? null);

const translate = ([zh, en]: Bilingual, language: Language) => (language === 'zh' ? zh : en);

function home(language: Language): Markup {
  const slogan = translate(['附近的人，真实的生活。', 'People nearby. Real lives.'], language);
  const links = Object.entries(terms).map(
    ([name, { title }]) => html`<li><a href="/terms/${name}.html">${translate(title, language)}</a></li>`,
  );
  return page(language, 'Quon', html`<h1>Quon</h1><p>${slogan}</p><ul>${links}</ul>`);
}

function termsPage(name: string, language: Language): Markup | undefined {
  const found = Object.hasOwn(terms, name) ? terms[name] : undefined;
  if (!found) return undefined;
  const title = translate(found.title, language);
  const clauses = found.clauses.map((clause) => html`<li>${translate(clause, language)}</li>`);
  return page(language, title, html`<h1>${title}</h1><ol>${clauses}</ol>`);
}

/** The content of a shared page, and the link that opens it in the app. */
interface Card {
  title: string;
  text: string;
  picture: string;
  link: string;
}

/** Functions that return the content of a shared page, or undefined if it isn't public. */
const cards: Record<SharedKind, (backend: Backend, id: number) => Card | undefined> = {
  user(backend, id) {
    const user = backend.users.get(id);
    if (!user || !isReachable(backend, user) || isHidden(user)) return undefined;
    const { nickname, intro, avatar } = user.profile;
    return { title: nickname, text: intro, picture: avatar, link: `user?id=${id}` };
  },

  post(backend, id) {
    const post = backend.posts.all.get(id);
    if (!post || !maySee(backend, ANYBODY, post)) return undefined;
    const { nickname } = backend.users.getExisting(post.author).profile;
    const link = `post${post.video ? '/video' : ''}?id=${id}`;
    return { title: nickname, text: post.content, picture: coverOf(post), link };
  },

  club(backend, id) {
    const place = backend.places.open().find((candidate) => candidate.id === id);
    if (!place) return undefined;
    const { name, description, cover, logo } = place;
    return { title: name, text: description, picture: cover || logo, link: `club?id=${id}` };
  },
};

const isSharedKind = (kind: string): kind is SharedKind => Object.hasOwn(cards, kind);

/** Users who hide in the app are hidden on the website, too. */
const isHidden = ({ settings: { hiddenNearby, hiddenMap, hiddenIncity } }: User) =>
  hiddenNearby || hiddenMap || hiddenIncity;

/**
 * Returns the web page of a shared user, post or place. Hidden and missing content get the same general page,
 * so that strangers can't find out which ids exist.
 */
function shared(
  backend: Backend,
  kind: SharedKind,
  id: number,
  key: string | null,
  language: Language,
): Markup {
  const hiddenCard = {
    title: 'Quon',
    text: translate(['请在 App 中查看', 'See it in the app'], language),
    picture: '',
    link: `${kind}?id=${id}`,
  };
  const card = isShared(backend.media, kind, id, key) ? cards[kind](backend, id) : undefined;
  const { title, text, picture, link } = card ?? hiddenCard;
  return page(
    language,
    title,
    html`${picture && html`<img src="${backend.media.urlOf(picture, ANYBODY, pictureWidths.screen)}" alt="">`}
      <h1>${title}</h1>
      ${text.split(/\n+/).map((paragraph) => html`<p>${paragraph}</p>`)}
      <p><a class="open" href="quonapp://${link}">${translate(['在 Quon 中打开', 'Open in Quon'], language)}</a></p>`,
  );
}
