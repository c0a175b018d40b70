import type { Backend } from '../../backend';
import { maySee } from '../../posts/permissions';
import { HttpError, type HttpRequest } from '../http';
import { html, type Markup, page } from './html';
import { terms } from './terms';

/** Nobody in particular: sees what is open to everybody. */
const visitor = 0;

/** The product's website: a home page, its terms, and what people share outside the app. */
export function pages({ backend, request, response, path }: HttpRequest): void {
  const [kind = '', name = ''] = path.split('/');
  const content =
    kind === ''
      ? home()
      : kind === 'terms'
        ? document(name, request.headers['accept-language'])
        : shared(backend, kind, Number(name));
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

/** A card for people without the app; it shows no more than strangers may see. */
function shared(backend: Backend, kind: string, id: number): Markup | undefined {
  const card = (title: string, text: string, picture: string) =>
    page(
      title,
      html`${picture && html`<img src="${backend.media.address(picture, visitor, 750)}" alt="">`}
        <h1>${title}</h1>
        <p>${text}</p>
        <p><a class="open" href="quonapp://${kind}?id=${id}">在 Quon 中打开 · Open in Quon</a></p>`,
    );
  if (kind === 'user') {
    const user = backend.users.get(id);
    return user && !user.deletedAt
      ? card(user.profile.nickname, user.profile.intro, user.profile.avatar)
      : undefined;
  }
  if (kind === 'club') {
    const club = backend.clubs.open().find((candidate) => candidate.id === id);
    return club && card(club.name, club.description, club.cover || club.logo);
  }
  const post = kind === 'post' ? backend.posts.all.get(id) : undefined;
  if (!post || !maySee(backend, visitor, post)) return undefined;
  const { nickname } = backend.users.get(post.author)!.profile;
  return card(nickname, post.content, post.images[0]?.path ?? post.video?.cover.path ?? '');
}
