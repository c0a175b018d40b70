/** Opens URLs outside the app: web pages in the browser, phone numbers in the phone app. */
export const outsideApps = {
  /**
   * Browsers don't report whether an app for a URL is installed. Assume that phones have one and computers
   * don't.
   */
  canOpen(url: string): boolean {
    if (/^https?:\/\//i.test(url)) return true;
    return /^(tel|sms|mailto|geo):/i.test(url) && isPhone();
  },

  /** Returns false if no app can open the URL, or if the browser blocked the new window. */
  open(url: string): boolean {
    if (!this.canOpen(url)) return false;
    if (!/^http/i.test(url)) {
      location.href = url;
      return true;
    }
    const opened = window.open(url, '_blank');
    if (opened) opened.opener = null;
    return opened !== null;
  },
};

const isPhone = () => matchMedia('(pointer: coarse)').matches;
