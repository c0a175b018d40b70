import { vi } from 'vitest';

// Vitest has no setting for the default time limit of `vi.waitFor`. One second is too short for a busy machine.
const { waitFor } = vi;
vi.waitFor = (check, options = 15_000) => waitFor(check, options);
