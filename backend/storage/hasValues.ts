/** Whether a stored record already contains these values. */
export const hasValues = (stored: object, fresh: object) =>
  Object.entries(fresh).every(
    ([name, value]) => JSON.stringify(value) === JSON.stringify(stored[name as keyof typeof stored]),
  );
