/*
 * Tests how a declared grant is read, which addresses its patterns let through, how an address
 * becomes an origin pattern, and what one grant adds to another. Grants are mostly built through
 * Permissions.parse, the same way in that plugin declarations and stored grants take, so the
 * pattern tables exercise parsing and matching together. The tables list refused input next to
 * accepted input, because a pattern that matches too much is as wrong as one that matches too
 * little.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { type ActionScope, Permissions } from "./permissions.ts";

beforeEach(() => {
  // A pattern that can't be read is logged as an error and a warning before it is refused, which
  // these tables provoke on purpose.
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

describe("reading a grant", () => {
  // Each row holds a declaration and its stored form. A single text becomes a list of one,
  // duplicates go while the order stays, and userFetch counts only as the boolean true, not as
  // "true". Members that end up empty are left out altogether.
  test.each([
    [undefined, {}],
    ["https://a.example", {}],
    [
      { fetch: "https://a.example", userFetch: "true", actions: "mute" },
      { fetch: ["https://a.example"], actions: ["mute"] },
    ],
    [
      { fetch: ["b", 1, "a", "b"], userFetch: true, other: 1 },
      { fetch: ["b", "a"], userFetch: true },
    ],
    [
      { fetch: { length: 1 }, actions: ["Mute", "everything", "block", "mute", "block"] },
      { actions: ["block", "mute"] },
    ],
    [{ fetch: [], userFetch: false, actions: ["constructor"] }, {}],
  ])("%j", (declared, stored) => {
    const permissions = Permissions.parse(declared);
    expect(permissions.toJSON()).toEqual(stored);
    expect(permissions.isEmpty()).toBe(Object.keys(stored).length === 0);
  });

  test("an action that nobody knows is a mistake of the caller", () => {
    // The cast gets past the type check, so that the check at run time is what throws.
    expect(() => new Permissions().allowsAction("post" as ActionScope)).toThrow(
      'unknown action scope "post"',
    );
  });
});

describe("addresses that a pattern allows", () => {
  test.each<[pattern: string, allowed: string[], refused: string[]]>([
    [
      "https://api.example",
      ["https://api.example", "https://API.example:8443/any/path?q#f"],
      [
        "http://api.example/",
        "https://api.example.evil.com/",
        "https://evil.com/?https://api.example/",
        "https://api.example@evil.com/",
        "https://sub.api.example/",
        "https://api.example./",
        "wss://api.example/",
        "api.example",
        "",
      ],
    ],
    [
      "https://*.example.com/a/*",
      ["https://example.com/a/", "https://x.y.example.com/a/b/c", "https://example.com/a/../a/x"],
      [
        "https://badexample.com/a/",
        "https://example.com/a",
        "https://example.com/a/../b",
        "https://example.com/A/",
      ],
    ],
    ["https://a.example/", ["https://a.example", "https://a.example/?q=1"], ["https://a.example/x"]],
    ["https://a.example/a", ["https://a.example/a?b"], ["https://a.example/a/", "https://a.example/%61"]],
    ["https://a.example:443", ["https://a.example/", "https://a.example:443/"], ["https://a.example:444/"]],
    ["http://localhost:3000", ["http://localhost:3000/x"], ["http://localhost/", "https://localhost:3000/"]],
    ["http://[::1]:80", ["http://[::1]/"], ["http://[::1]:81/", "http://[::2]/"]],
    ["http://127.0.0.1", ["http://127.0.0.1:99/", "http://127.1/"], ["http://127.0.0.1.evil.example/"]],
  ])("%s", (pattern, allowed, refused) => {
    const permissions = Permissions.parse({ fetch: [pattern] });
    // Filtering down to the addresses that went wrong makes a failure name them, which a bare true
    // or false would not.
    expect(allowed.filter((address) => !permissions.allowsFetch(address))).toEqual([]);
    expect(refused.filter((address) => permissions.allowsFetch(address))).toEqual([]);
  });

  // These fail at different steps: some are refused while parsing, such as "HTTPS" in capitals or
  // an empty port, others parse but can't match. "0443" consists of digits, yet ports are compared
  // as text, so it never equals "443".
  test.each([
    "*",
    "https://*",
    "https://*.",
    "https://*.*.example.com",
    "https://a*.example.com",
    "HTTPS://api.example.com",
    "http://api.example.com",
    "http://127.0.0.1.evil.example",
    "http://0.0.0.0",
    "https://user@api.example.com",
    "https://api.example.com:",
    "https://api.example.com:0443",
    "https://:443",
    "https:///",
    "",
  ])("%j allows nothing and harms no other", (pattern) => {
    const addresses = ["https://api.example.com/", "http://127.0.0.1.evil.example/", "http://0.0.0.0/"];
    // The unreadable pattern comes first, so the good one is reached only if the failure before it
    // doesn't throw.
    const permissions = Permissions.parse({ fetch: [pattern, "https://good.example"] });
    expect(addresses.filter((address) => permissions.allowsFetch(address))).toEqual([]);
    expect(permissions.allowsFetch("https://good.example/")).toBe(true);
  });
});

// The path, query and default port are dropped and the host is lower-cased, while another port
// such as 8443 stays. An address with a user name, a password or a "*" in its host gives null.
test.each([
  ["https://Api.Example/path?q#f", "https://api.example/*"],
  ["https://api.example:443", "https://api.example/*"],
  ["https://api.example:8443/*", "https://api.example:8443/*"],
  ["http://localhost:3000/x", "http://localhost:3000/*"],
  ["http://[::1]/", "http://[::1]/*"],
  ["http://api.example/", null],
  ["https://user@api.example/", null],
  ["https://:word@api.example/", null],
  ["https://*.example/", null],
  ["ftp://api.example/", null],
  ["javascript:alert(1)", null],
  ["api.example", null],
  [7, null],
])("the origin that %s asks for is %s", (address, origin) => {
  expect(Permissions.normalizeFetchOrigin(address)).toBe(origin);
  // An origin must come out unchanged when it is normalised again, since stored origins pass
  // through the same method; its "*" is in the path, where it is accepted.
  if (origin) expect(Permissions.normalizeFetchOrigin(origin)).toBe(origin);
});

test("a wider grant shows only what it adds", () => {
  const old = Permissions.parse({ fetch: ["https://a", "https://b"], actions: ["mute"] });
  const wider = { fetch: ["https://c", "https://a"], userFetch: true, actions: ["block", "mute"] };
  expect(old.diff(Permissions.parse(wider))).toEqual({
    fetch: ["https://c"],
    userFetch: true,
    actions: ["block"],
  });
  expect(old.diff(Permissions.parse({ fetch: ["https://b"] }))).toBeNull();
  expect(old.withFetchOrigins([])).toBe(old);
  // Added origins are appended as they come; duplicates are removed when a grant is parsed, not
  // here.
  expect(old.withFetchOrigins(["https://a"]).toJSON()).toEqual({
    fetch: ["https://a", "https://b", "https://a"],
    actions: ["mute"],
  });
});
