const darkMode = () => matchMedia('(prefers-color-scheme: dark)');

/** The phone's display settings, and the color of its system bars. */
export const display = {
  get isDark(): boolean {
    return darkMode().matches;
  },

  onDarkChange(listener: (isDark: boolean) => void): () => void {
    const query = darkMode();
    const onChange = () => listener(query.matches);
    query.addEventListener('change', onChange);
    return () => query.removeEventListener('change', onChange);
  },

  /** The phone's language, such as "zh-CN". */
  get language(): string {
    return navigator.language;
  },

  get prefersLessMotion(): boolean {
    return matchMedia('(prefers-reduced-motion: reduce)').matches;
  },

  setBarColor(color: string): void {
    document.querySelector('meta[name="theme-color"]')?.setAttribute('content', color);
  },
};
