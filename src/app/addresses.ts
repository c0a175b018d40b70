export const webDomain: string = import.meta.env?.VITE_WEB_DOMAIN ?? 'quon.test';

const site = `https://www.${webDomain}`;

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

/** The ICP registration, which every website in China must show, and the page where it can be looked up. */
export const icpRecord = {
  number: import.meta.env?.VITE_SITE_RECORD ?? '京ICP备00000000号-1A',
  query: import.meta.env?.VITE_SITE_RECORD_QUERY ?? `${site}/#/Integrated/recordQuery`,
};

/** Parses a list that is set at build time, separated by commas. */
const parseList = (text = '') => text.split(',').filter(Boolean);

/** The user ids of staff members, who see the ids of all users. */
export const staffIds: readonly number[] = parseList(import.meta.env?.VITE_STAFF_IDS).map(Number);

/** Websites that open inside the app: the product's own website, and others that are set at build time. */
export const trustedDomains = [webDomain, ...parseList(import.meta.env?.VITE_TRUSTED_DOMAINS)];

/** Domains that serve uploaded files. They are never trusted, because users could upload a web page. */
export const uploadDomains = ['oss', 'cdn', 'media'].map((name) => `${name}.${webDomain}`);

/** Links to app stores open outside the app. */
export const externalSites = ['apps.apple.com', 'testflight.apple.com'];

/** Uploads go to `<bucket>.<uploadEndpoint>`. */
export const uploadEndpoint = `oss.${webDomain}`;

/** Hosts of uploaded files. A picture that is still under review has a different host than an approved one. */
export const mediaHosts = {
  underReview: `https://oss.${webDomain}`,
  chat: `https://media.${webDomain}`,
};

export const isSigned = (url: string) => url.includes('x-oss-signature');

/** Whether the picture is waiting for a moderator's approval or was refused. Other users must not see it. */
export const isUnderReview = (url: string) => url.startsWith(mediaHosts.underReview);

/**
 * Whether the picture is hidden from this user because it is under review. The uploader can see it, because
 * the server signs the URL for them.
 */
export const isUnapproved = (url: string) => isUnderReview(url) && !isSigned(url);

/** Serves the map tiles, in a light and a dark style. */
export const tileHost = `https://tiles.${webDomain}`;

/** The host of two place searches: one for China, one for all other countries. */
export const placeSearchHost = `https://search.${webDomain}`;
