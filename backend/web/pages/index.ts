import type { User } from '../../accounts/users';
import type { Backend } from '../../backend';
import { isReachable } from '../../people/personCard';
import { maySee } from '../../posts/permissions';
import { HttpError, type HttpRequest } from '../http';
import { isShared, type SharedKind } from '../sharedPages';
import { html, type Markup, page } from './html';
import { terms } from './terms';

/** Nobody in particular: sees what is open to everybody. */
const visitor = 0;

/** The product's website: a home page, its terms, and what people share outside the app. */
export function pages({ backend, request, response, path, query }: HttpRequest): void {
  const [kind = '', name = ''] = path.split('/');
  const content =
    kind === ''
      ? home()
      : kind === 'terms'
        ? document(name, request.headers['accept-language'])
        : shared(backend, kind, Number(name), query.get('key'));
  if (!content) throw new HttpError(404, 'No such page');
  response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' }).end(content.text);
}

function home(): Markup {
  return page(
    'Quon',
    html`<h1>Quon</h1>
      <p>附近的人，真实的生活。</p>
      <p>People nearby, as they are.</p>
      <p>${Object.entries(terms).map(([name, { title }]) => html`<a href="/terms/${name}.html">${title[0]}</a> `)}</p>`,
  );
}

/** In both languages, the reader's first. */
function document(file: string, language = 'zh'): Markup | undefined {
  const name = file.replace(/\.html$/, '');
  const found = Object.hasOwn(terms, name) ? terms[name] : undefined;
  if (!found) return undefined;
  const [first, second] = language.startsWith('en') ? ([1, 0] as const) : ([0, 1] as const);
  const list = (language: 0 | 1) =>
    html`<ol>${found.clauses.map((clause) => html`<li>${clause[language]}</li>`)}</ol>`;
  return page(
    found.title[first],
    html`<h1>${found.title[first]}</h1>${list(first)}<h2>${found.title[second]}</h2>${list(second)}`,
  );
}

/** What a shared page shows, and how the app opens it. */
interface Card {
  title: string;
  text: string;
  picture: string;
  link: string;
}

/** No more than strangers may see. */
const cards: Record<SharedKind, (backend: Backend, id: number) => Card | undefined> = {
  user(backend, id) {
    const user = backend.users.get(id);
    if (!user || !isReachable(backend, user) || isHidden(user)) return undefined;
    const { nickname, intro, avatar } = user.profile;
    return { title: nickname, text: intro, picture: avatar, link: `user?id=${id}` };
  },

  post(backend, id) {
    const post = backend.posts.all.get(id);
    if (!post || !maySee(backend, visitor, post)) return undefined;
    const { nickname } = backend.users.get(post.author)!.profile;
    const picture = post.images[0]?.path ?? post.video?.cover.path ?? '';
    const link = `post${post.video ? '/video' : ''}?id=${id}`;
    return { title: nickname, text: post.content, picture, link };
  },

  club(backend, id) {
    const club = backend.clubs.open().find((candidate) => candidate.id === id);
    if (!club) return undefined;
    const { name, description, cover, logo } = club;
    return { title: name, text: description, picture: cover || logo, link: `club?id=${id}` };
  },
};

/** Who doesn't want to be come across in the app wants it even less outside. */
const isHidden = ({ settings: { hiddenNearby, hiddenMap, hiddenIncity } }: User) =>
  hiddenNearby || hiddenMap || hiddenIncity;

/** For people without the app. One page stands for all that isn't there, or not for them: it tells nothing of either. */
function shared(backend: Backend, kind: string, id: number, key: string | null): Markup | undefined {
  if (!Object.hasOwn(cards, kind)) return undefined;
  const name = kind as SharedKind;
  const nothing = {
    title: 'Quon',
    text: '请在 App 中查看 · See it in the app',
    picture: '',
    link: `${kind}?id=${id}`,
  };
  const card = isShared(backend.media, name, id, key) ? cards[name](backend, id) : undefined;
  const { title, text, picture, link } = card ?? nothing;
  return page(
    title,
    html`${picture && html`<img src="${backend.media.address(picture, visitor, 750)}" alt="">`}
      <h1>${title}</h1>
      <p>${text}</p>
      <p><a class="open" href="quonapp://${link}">在 Quon 中打开 · Open in Quon</a></p>`,
  );
}
