/*
 * Lets tests act as the app: sign and upload files, approve them, and open them by URL. An upload
 * gets a temporary credential over the API, signs the same text that the server rebuilds, and
 * sends it to the back end over real HTTP. Refused uploads and downloads come back as a status,
 * not as an exception.
 */
import { createHmac } from 'node:crypto';
import { readFileSync } from 'node:fs';
import sharp from 'sharp';
import { Oss, Sts } from '@/api/schema/gen/third/v1/third_pb';
import { TestBackend, type TestUser } from '../testBackend';
import { splitPath, uploadBucket } from './media';

/** A photo of 600 x 400 pixels. */
export const picture = readFileSync(new URL('../seed/photos/espresso.jpg', import.meta.url));

export interface UploadRequest {
  url: string;
  headers: Record<string, string>;
}

/** A back end for tests that upload and open files. */
export class TestMedia extends TestBackend {
  /** Uploads a file like the app, and returns the HTTP status. `tamper` can change the signed request. */
  async upload(
    owner: TestUser,
    path: string,
    body: Buffer = picture,
    tamper: (request: UploadRequest) => void = () => {},
  ): Promise<number> {
    const request = await this.signUpload(owner, path);
    // Runs after signing, so the signature doesn't cover what it changes. It may also change the
    // server, such as its clock.
    tamper(request);
    const response = await fetch(request.url, {
      method: 'PUT',
      headers: request.headers,
      body: new Uint8Array(body),
    });
    return response.status;
  }

  /** Uploads a picture and approves it. Returns its path, and the URL at which it is public. */
  async uploadApproved(owner: TestUser, key: string): Promise<{ path: string; url: string }> {
    const path = `${uploadBucket}/${key}`;
    await this.upload(owner, path);
    this.approve('picture', path);
    return { path, url: `https://cdn.quon.test/${key}` };
  }

  /** Requests one of the product's public URLs from this back end. */
  download(url: string, headers = {}): Promise<Response> {
    return fetch(url.replace(/^https:\/\/([\w.-]+)\.quon\.test/, `${this.web}/$1`), { headers });
  }

  async statusOf(url: string): Promise<number> {
    return (await this.download(url)).status;
  }

  async widthOf(url: string): Promise<number | undefined> {
    const response = await this.download(url);
    return (await sharp(Buffer.from(await response.arrayBuffer())).metadata()).width;
  }

  async signedUrl(user: TestUser, objectKey: string, bucketName = '', width = 0): Promise<string> {
    return (await this.client(Oss, user.token).getSignedURL({ objectKey, bucketName, width })).signedUrl;
  }

  private async signUpload(owner: TestUser, path: string): Promise<UploadRequest> {
    const credential = await this.client(Sts, owner.token).getAliCredential({});
    const [bucket, key] = splitPath(path);
    // Uses the back end's clock, which tests can shift, because the server accepts a difference of
    // less than 15 minutes.
    const date = new Date(this.backend.now()).toUTCString();
    // Keep these names in alphabetical order. The server sorts the `x-oss-` headers before it
    // checks the signature, but the lines below are signed in the order written here.
    const signedHeaders: Record<string, string> = {
      'x-oss-date': date,
      'x-oss-forbid-overwrite': 'false',
      'x-oss-object-acl': 'default',
      'x-oss-security-token': credential.securityToken,
      'x-oss-storage-class': 'Standard',
    };
    const headerLines = Object.entries(signedHeaders).map(([name, value]) => `${name}:${value}`);
    // The empty entry is the place of Content-MD5, which isn't sent. The content type must equal
    // the header below, or the server answers 403.
    const signedText = ['PUT', '', 'image/jpeg', date, ...headerLines, `/${path}`].join('\n');
    const signature = createHmac('sha1', credential.accessKeySecret).update(signedText).digest('base64');
    return {
      url: `${this.web}/${bucket}.oss/${key}`,
      headers: {
        ...signedHeaders,
        authorization: `OSS ${credential.accessKeyId}:${signature}`,
        'content-type': 'image/jpeg',
        'content-encoding': 'utf-8',
      },
    };
  }
}
