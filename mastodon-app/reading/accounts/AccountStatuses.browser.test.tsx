/*
 * Checks whose word an account page takes when the server in its address may be a stranger to the
 * user. A row gives the page to open, the name and address that its server tells, the copy that
 * the user's own server knows, and the route and text to end up with. The stub has to be in place
 * before the page is drawn, because drawing starts the requests.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { initClient } from "../../core/api/clients.ts";
import { stubServer } from "../../core/api/testServer.ts";
import { Routes, useLocation } from "../../core/kit/links/router.tsx";
import { clearPage, draw } from "../../core/kit/testPage.tsx";
import { clearEntries } from "../../core/state/entries.ts";
import { states } from "../../core/state/states.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { AccountStatuses } from "./AccountStatuses.tsx";

const OWN = "one.example";

beforeEach(() => {
  // The second account makes two.example a server of the user's too, which the last row relies on;
  // the client is signed in to the first.
  localStorage.accounts = JSON.stringify([createAccount("me", OWN), createAccount("me", "two.example")]);
  initClient({ instance: OWN, accessToken: `token-me-${OWN}` });
});
afterEach(() => {
  clearPage();
  // Accounts loaded for one row must not answer for the next.
  clearEntries(states.accounts);
  vi.unstubAllGlobals();
});

/**
 * Field names are written as the server sends them, not as the client library hands them on.
 */
const createPerson = (id: string, acct: string, url: string, note: string) => ({
  ...{ id, acct, url, note, username: "ilse", display_name: "Ilse" },
  ...{ followers_count: 1, following_count: 1, statuses_count: 1 },
});
/**
 * REAL and AT_HOME share this address: one person, with id 7 on the user's server and 3 on her
 * own. Their notes show which copy was drawn.
 */
const ILSE = "https://first.example/@ilse";
const REAL = createPerson("7", "ilse@first.example", ILSE, "Real");
const AT_HOME = createPerson("3", "ilse", ILSE, "At home");

const ROUTES = { "/:instance?/a/:id": () => <AccountStatuses /> };
const Pages = () => <Routes location={useLocation()} routes={ROUTES} />;

// Each has an id of its own: what a server said of one last is remembered.
it.each([
  ["somebody else's handle", "evil.example/a/51", "ilse@first.example", ILSE, REAL, `${OWN}/a/7`, "Real"],
  ["somebody else's address", "evil.example/a/52", "ilse", ILSE, REAL, `${OWN}/a/7`, "Real"],
  [
    "somebody whom only their own server knows",
    "evil.example/a/53",
    "ilse@first.example",
    ILSE,
    undefined,
    "first.example/a/3",
    "At home",
  ],
  [
    "somebody whom nobody knows",
    "evil.example/a/54",
    "ilse@nowhere.example",
    "https://evil.example/@ilse",
    undefined,
    "evil.example/a/54",
    "Unable to load account.",
  ],
  [
    "its own people",
    "third.example/a/55",
    "ilse",
    "https://third.example/@ilse",
    undefined,
    "third.example/a/55",
    "As told",
  ],
  [
    "its own people, whose handles name another domain",
    "web.example/a/56",
    "ilse@handles.example",
    "https://web.example/@ilse",
    createPerson("8", "ilse@handles.example", "https://web.example/@ilse", "A copy"),
    "web.example/a/56",
    "As told",
  ],
  [
    "anybody, where the user has another account",
    "two.example/a/57",
    "ilse@first.example",
    ILSE,
    REAL,
    "two.example/a/57",
    "As told",
  ],
])("a server is believed about its own people only: %s", async (_, page, acct, url, known, route, text) => {
  // "evil.example/a/51" gives the server "evil.example" and the id "51".
  const [server, , id = ""] = page.split("/");
  const told = createPerson(id, acct, url, "As told");
  stubServer(({ url: { host, pathname, searchParams } }) => {
    // If the own server knows nobody, its key ends in "undefined", which no numeric id can match.
    const people = { [`${server}/${id}`]: told, "first.example/3": AT_HOME, [`${OWN}/${known?.id}`]: known };
    if (pathname.endsWith("/search")) {
      return { accounts: host === OWN && known ? [known] : [], statuses: [], hashtags: [] };
    }
    if (pathname.endsWith("/lookup")) {
      // Her own server answers to her full handle only, so a lookup by another name fails there.
      const isHers = host === "first.example" && searchParams.get("acct") === REAL.acct;
      // The stranger's server stands by its word.
      return isHers ? AT_HOME : host === server ? told : undefined;
    }
    const [, personID] = /\/accounts\/(\d+)$/.exec(pathname) ?? [];
    // Other requests, such as those for posts or tags, get an empty list.
    return personID ? people[`${host}/${personID}`] : [];
  });
  location.hash = `/${page}`;
  draw(<Pages />);
  // The address is checked after the text has appeared, as a redirect takes several requests.
  await expect.poll(() => document.body.textContent).toContain(text);
  expect(location.hash).toBe(`#/${route}`);
  // After a redirect or a failure nothing that the first server told may be left on the page.
  if (text !== "As told") expect(document.body.textContent).not.toContain("As told");
});
