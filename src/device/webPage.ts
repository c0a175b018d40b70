import { HttpError, request } from './http';

const RESOURCES = 'img[src], script[src], link[rel="stylesheet"][href]';
/** Accepted, since a page stays readable without a missing image or script. */
const NOT_FOUND = 404;

/**
 * Loads a page of the product's websites and inlines its images, scripts and styles, because the sandboxed frame that
 * shows it can't load them through the host. `adapt` rewrites its external scripts. Rejects if anything fails to load.
 */
export async function loadWebPage(address: string, adapt: (script: string) => string): Promise<Document> {
  const response = await read(address);
  const type = response.headers.get('content-type') ?? '';
  if (!type.startsWith('text/html')) throw new Error(`${address} isn't an HTML page but ${type}`);
  const page = new DOMParser().parseFromString(await response.text(), 'text/html');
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
  element.setAttribute(name, await toDataUrl(shown));
}

async function read(address: string): Promise<Response> {
  // The app's language can differ from the browser's.
  const response = await request(address, { headers: { 'accept-language': document.documentElement.lang } });
  if (!response.ok && response.status !== NOT_FOUND) throw new HttpError(response.status, address);
  return response;
}

const toDataUrl = (file: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
