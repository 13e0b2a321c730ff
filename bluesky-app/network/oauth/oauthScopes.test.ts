import { expect, test } from "vitest";
import { OAUTH_OPTIONAL_SCOPES, OAUTH_SCOPES } from "./oauthScopes.ts";

test("the client asks for its scopes in their fixed order, the optional ones last", () => {
  const scopes = OAUTH_SCOPES.split(" ");
  expect(scopes).toHaveLength(171);
  expect(new Set(scopes).size).toBe(171);
  expect(scopes.slice(0, 3)).toEqual(["atproto", "blob:*/*", "rpc:app.bsky.actor.getPreferences?aud=*"]);
  expect(scopes[119]).toBe("repo:app.bsky.actor.profile?action=create");
  expect(scopes.slice(-7).join(" ")).toBe(OAUTH_OPTIONAL_SCOPES);
});
