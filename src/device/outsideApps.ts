/** Opens addresses outside the app: web pages in the browser, telephone numbers in the dialler. */
export const outsideApps = {
  /** Whether something on this phone opens such an address, as far as a browser tells. */
  canOpen(address: string): boolean {
    if (/^https?:\/\//i.test(address)) return true;
    return /^(tel|sms|mailto|geo):/i.test(address) && isPhone();
  },

  /** False when the browser didn't let the page open. */
  open(address: string): boolean {
    if (!this.canOpen(address)) return false;
    if (!/^http/i.test(address)) {
      location.href = address;
      return true;
    }
    const opened = window.open(address, '_blank');
    if (opened) opened.opener = null;
    return opened !== null;
  },
};

const isPhone = () => matchMedia('(pointer: coarse)').matches;
