import { expect, it } from "vitest";
import { store } from "./store.ts";

it("hides the secrets of a sign-in in strict cookies where there can be some", () => {
  store.sessionCookie.set("clientSecret", "a b;c");
  expect(store.sessionCookie.get("clientSecret")).toBe("a b;c");
  expect(sessionStorage.clientSecret).toBeUndefined();
  store.sessionCookie.del("clientSecret");
  expect(store.sessionCookie.get("clientSecret")).toBeNull();
  expect(document.cookie).not.toContain("__mirelo");
});
