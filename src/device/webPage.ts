import { HttpError, request } from './http';

const RESOURCES = 'img[src], script[src], link[rel="stylesheet"][href]';
/** Whatever else is missing from a page, it can be read without it. */
const MISSING = 404;

/**
 * A page of one of the product's websites with all that it needs inside: a frame that may not reach the app can't
 * reach the host either. Scripts from files of their own come as `adapt` has them. Fails when the page or a part of it
 * can't be had.
 */
export async function loadWebPage(address: string, adapt: (script: string) => string): Promise<Document> {
  const answer = await read(address);
  const type = answer.headers.get('content-type') ?? '';
  if (!type.startsWith('text/html')) throw new Error(`${address} is no page but ${type}`);
  const page = new DOMParser().parseFromString(await answer.text(), 'text/html');
  await Promise.all([...page.querySelectorAll(RESOURCES)].map((element) => embed(element, address, adapt)));
  return page;
}

async function embed(element: Element, page: string, adapt: (script: string) => string): Promise<void> {
  const name = element.tagName === 'LINK' ? 'href' : 'src';
  const address = new URL(element.getAttribute(name)!, page);
  if (address.protocol === 'data:') return;
  const file = await (await read(address.href)).blob();
  const isScript = element.tagName === 'SCRIPT';
  const shown = isScript ? new Blob([adapt(await file.text())], { type: file.type }) : file;
  element.setAttribute(name, await asDataAddress(shown));
}

async function read(address: string): Promise<Response> {
  // In the app's language, which may be another than the browser's.
  const answer = await request(address, { headers: { 'accept-language': document.documentElement.lang } });
  if (!answer.ok && answer.status !== MISSING) throw new HttpError(answer.status, address);
  return answer;
}

const asDataAddress = (file: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
