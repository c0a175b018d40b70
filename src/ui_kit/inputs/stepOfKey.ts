const steps: Record<string, number> = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1 };

/** Returns how many steps a key moves a slider's handle. Negative toward the start. */
export const stepOfKey = (key: string): number => steps[key] ?? 0;
