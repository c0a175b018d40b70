/**
 * Between a Chinese character and the "#" or "@" before it a line may break: then the sign stands there alone. The one
 * that begins an emoji (#️⃣) holds to that by itself.
 */
export const keepSigns = (text: string) => text.replace(/[#@](?!\ufe0f)(?=\S)/g, '$&\u2060');
