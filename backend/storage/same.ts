/** Whether a stored record says exactly what this new one says. */
export const same = (stored: object, fresh: object) =>
  Object.entries(fresh).every(
    ([name, value]) => JSON.stringify(value) === JSON.stringify(stored[name as keyof typeof stored]),
  );
