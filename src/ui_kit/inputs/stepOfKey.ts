const steps: Record<string, number> = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1 };

/** Returns by how many steps a key moves the handle of a slider. */
export const stepOfKey = (key: string): number => steps[key] ?? 0;
