/** In an embed's description the prefix says who wrote the text: the person who posted, or the provider. */
const USER_ALT_PREFIX = "Alt: ";
const DEFAULT_ALT_PREFIX = "ALT: ";

export function parseAltFromGifDescription(description: string | null | undefined): {
  isPreferred: boolean;
  alt: string;
} {
  const text = description ?? "";
  if (text.startsWith(USER_ALT_PREFIX)) return { isPreferred: true, alt: text.slice(USER_ALT_PREFIX.length) };
  const alt = text.startsWith(DEFAULT_ALT_PREFIX) ? text.slice(DEFAULT_ALT_PREFIX.length) : text;
  return { isPreferred: false, alt };
}

export function createGifDescription(providerText: string, userAlt = ""): string {
  const alt = userAlt.trim();
  return alt ? `${USER_ALT_PREFIX}${alt}` : `${DEFAULT_ALT_PREFIX}${providerText}`;
}
