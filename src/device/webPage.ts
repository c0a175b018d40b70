import { HttpError, request } from './http';

const RESOURCES = 'img[src], script[src], link[rel="stylesheet"][href]';
const NOT_FOUND = 404;

/**
 * Loads a web page and inlines its images, scripts and styles, because the sandboxed frame that shows the
 * page can't load them. `adapt` rewrites the external scripts.
 */
export async function loadWebPage(url: string, adapt: (script: string) => string): Promise<Document> {
  const response = await read(url);
  const type = response.headers.get('content-type') ?? '';
  if (!type.startsWith('text/html')) throw new Error(`${url} isn't an HTML page but ${type}`);
  const page = new DOMParser().parseFromString(await response.text(), 'text/html');
  await Promise.all([...page.querySelectorAll(RESOURCES)].map((element) => embed(element, url, adapt)));
  return page;
}

async function embed(element: Element, page: string, adapt: (script: string) => string): Promise<void> {
  const attribute = element.tagName === 'LINK' ? 'href' : 'src';
  const url = new URL(element.getAttribute(attribute)!, page);
  if (url.protocol === 'data:') return;
  const file = await (await read(url.href)).blob();
  const isScript = element.tagName === 'SCRIPT';
  const adapted = isScript ? new Blob([adapt(await file.text())], { type: file.type }) : file;
  element.setAttribute(attribute, await toDataUrl(adapted));
}

async function read(url: string): Promise<Response> {
  // Request the page in the app's language, which can differ from the browser's.
  const response = await request(url, { headers: { 'accept-language': document.documentElement.lang } });
  // Ignore missing images and scripts, because the page stays readable without them.
  if (!response.ok && response.status !== NOT_FOUND) throw new HttpError(response.status, url);
  return response;
}

const toDataUrl = (file: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
