/** The domain of the product's own servers and pages. */
export const webDomain: string = import.meta.env?.VITE_WEB_DOMAIN ?? 'quon.test';

const site = `https://www.${webDomain}`;

/** Pages of the product's website that the app shows. */
export const website = {
  home: `${site}/`,
  terms: `${site}/terms/user.html`,
  privacy: `${site}/terms/privacy.html`,
  valueAddedTerms: `${site}/terms/increment.html`,
  sparkTerms: `${site}/terms/charge.html`,
  contentPolicy: `${site}/terms/post.html`,
  sparkleFaq: `${site}/terms/call.html`,
  faceVerification: `${site}/terms/verify.html`,
};

/** Every website in China names its entry in the public record, and where it can be looked up. */
export const icpRecord = {
  number: import.meta.env?.VITE_SITE_RECORD ?? '京ICP备00000000号-1A',
  query: import.meta.env?.VITE_SITE_RECORD_QUERY ?? `${site}/#/Integrated/recordQuery`,
};

/** The product's own people see everybody's id: a build names theirs, separated by commas. */
export const staffIds: readonly number[] = (import.meta.env?.VITE_STAFF_IDS ?? '')
  .split(',')
  .filter(Boolean)
  .map(Number);

/** Sites whose pages the app shows itself: the product's own, and those that a build names, separated by commas. */
export const trustedDomains = [webDomain, ...(import.meta.env?.VITE_TRUSTED_DOMAINS?.split(',') ?? [])];

/** Whatever members upload is read from there: it is never a page of these sites, whatever it looks like. */
export const uploadDomains = ['oss', 'cdn', 'media'].map((name) => `${name}.${webDomain}`);

/** Where apps are found: links there open outside. */
export const externalSites = ['apps.apple.com', 'testflight.apple.com'];

/** Where files are uploaded to: the bucket's name comes first. */
export const uploadEndpoint = `oss.${webDomain}`;

/** Where uploaded files are read. The address alone tells a picture that nobody has approved yet. */
export const mediaHosts = {
  underReview: `https://oss.${webDomain}`,
  chat: `https://media.${webDomain}`,
};

export const isSigned = (url: string) => url.includes('x-oss-signature');

/** A picture that nobody has approved, or that was refused. Whoever uploaded it has an address with a signature. */
export const isUnapproved = (url: string) => url.startsWith(mediaHosts.underReview) && !isSigned(url);

/** Map tiles of the product's own two styles. */
export const tileHost = `https://tiles.${webDomain}`;

/** Two services of others that find places, in China and elsewhere. */
export const placeSearchHost = `https://search.${webDomain}`;
