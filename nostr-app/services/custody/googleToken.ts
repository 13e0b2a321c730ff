import { readText } from "../util/readText.ts";

export const KEY_CUSTODY_TOKEN_LIFETIME = 24 * 60 * 60 * 1000;

/** What the central server gives to who has signed in. */
export interface GoogleToken {
  /** To be sent back as it is; whether it is valid only the server can tell. */
  raw: string;
  email: string;
  /** Milliseconds. */
  createdAt: number;
}

function parse(raw: string): { created_at?: unknown; tags?: unknown } {
  try {
    const bytes = Uint8Array.from(atob(raw), (character) => character.charCodeAt(0));
    return Object(JSON.parse(new TextDecoder().decode(bytes)));
  } catch {
    throw new Error("Invalid Google sign-in token");
  }
}

export function decodeGoogleToken(raw: string): GoogleToken {
  const { created_at, tags } = parse(raw);
  const createdAt = typeof created_at === "number" ? created_at * 1000 : 0;
  if (Date.now() - createdAt > KEY_CUSTODY_TOKEN_LIFETIME) {
    throw new Error("Google sign-in token expired, please try again");
  }
  const emailTag: unknown = Array.isArray(tags)
    ? tags.find((tag) => readText(tag, "0") === "email")
    : undefined;
  return { raw, createdAt, email: readText(emailTag, "1") ?? "" };
}
