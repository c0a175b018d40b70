const darkMode = () => matchMedia('(prefers-color-scheme: dark)');

/** What the phone's display tells, and its system bars. */
export const display = {
  get isDark(): boolean {
    return darkMode().matches;
  },

  /** Returns the way to stop listening. */
  onDarkChange(listener: (isDark: boolean) => void): () => void {
    const query = darkMode();
    const follow = () => listener(query.matches);
    query.addEventListener('change', follow);
    return () => query.removeEventListener('change', follow);
  },

  /** The phone's language, as in "zh-CN". */
  get language(): string {
    return navigator.language;
  },

  get prefersLessMotion(): boolean {
    return matchMedia('(prefers-reduced-motion: reduce)').matches;
  },

  /** The system bars take the colour of the page below them. */
  setBarColour(colour: string): void {
    document.querySelector('meta[name="theme-color"]')?.setAttribute('content', colour);
  },
};
