const steps: Record<string, number> = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1 };

/** Returns the direction in which an arrow key moves a slider's handle: 1 or -1. Returns 0 for other keys. */
export const stepOfKey = (key: string): number => steps[key] ?? 0;
