/** Opens addresses outside the app: web pages in the browser, phone numbers in the dialler. */
export const outsideApps = {
  /** A guess: browsers don't tell whether an app for an address is installed. Phones are assumed to have one. */
  canOpen(address: string): boolean {
    if (/^https?:\/\//i.test(address)) return true;
    return /^(tel|sms|mailto|geo):/i.test(address) && isPhone();
  },

  /** Returns false if nothing can open the address, or if the browser blocked the new window. */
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
