import Cookies from "js-cookie";
import { attempt } from "../util/attempt.ts";
import { session } from "./keyValueStorage.ts";

export interface TextStorage {
  get(key: string): string | null;
  set(key: string, text: string): void;
  del(key: string): void;
}

const ATTRIBUTES = { sameSite: "strict", secure: true } as const;

export const cookie: TextStorage = {
  get: (key) => attempt(() => Cookies.get(key)) ?? null,
  set(key, text) {
    attempt(() => Cookies.set(key, text, ATTRIBUTES));
  },
  del(key) {
    attempt(() => Cookies.remove(key, ATTRIBUTES));
  },
};

/** For short-lived secrets: a cookie that no other site can send, or the tab's storage where there can be none. */
export const sessionCookie: TextStorage = {
  get: (key) => chooseSecretStorage().get(key),
  set: (key, text) => chooseSecretStorage().set(key, text),
  del: (key) => chooseSecretStorage().del(key),
};

let secretStorage: TextStorage | undefined;

function chooseSecretStorage(): TextStorage {
  secretStorage ??= canSetSecureCookie() ? cookie : session;
  return secretStorage;
}

function canSetSecureCookie(): boolean {
  const probe = "__mirelo_can_set_secure_cookie__";
  if (!globalThis.navigator?.cookieEnabled) return false;
  cookie.set(probe, "1");
  const isKept = cookie.get(probe) === "1";
  cookie.del(probe);
  return isKept;
}
