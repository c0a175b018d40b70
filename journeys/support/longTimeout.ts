/** For steps that can take long on a busy machine, such as a message that passes through the server. */
export const longTimeout = { timeout: 20_000 };
