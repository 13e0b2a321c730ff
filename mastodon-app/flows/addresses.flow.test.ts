import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { MastodonNetwork } from "../../practice/mastodon/index.ts";
import { resolveLocalhostNames } from "../../practice/shared/localhostNames.ts";
import { getClient, openClient } from "../../tools/flow.ts";

const PHONE = { width: 390, height: 844 };
const DESK = { width: 1280, height: 900 };

const ADDRESSES = [
  "/",
  "/login",
  "/welcome",
  "/notifications",
  "/mentions",
  "/mentions?type=private",
  "/following",
  "/_following2",
  "/b",
  "/f",
  "/l",
  "/fh",
  "/sp",
  "/ft",
  "/catchup",
  "/yip",
  "/t/harbour",
  "/trending",
  "/search",
  "/search?q=ferry",
  "/search?q=ferry&type=statuses",
  "/p",
  "/p/l",
  "/annual_report/2025",
];

/** Addresses of things that exist on a server, by what its visitors and people can find */
async function findThings(server: string, token: string | undefined): Promise<string[]> {
  resolveLocalhostNames();
  const ask = async (path: string) => {
    const headers = token ? { Authorization: `Bearer ${token}` } : undefined;
    const response = await fetch(`http://${server}/api/v1/${path}`, { headers });
    const found: unknown = response.ok ? await response.json() : [];
    return Array.isArray(found) ? found : [];
  };
  const [posts, lists] = await Promise.all([ask("timelines/public?local=true&limit=1"), ask("lists")]);
  return [
    ...posts.flatMap(({ id, account }) => [`/s/${id}`, `/a/${account.id}`, `/a/${account.id}/c`]),
    ...lists.slice(0, 1).map(({ id }) => `/l/${id}`),
  ];
}

/** Gives a page the time to go wrong: until nothing is on its way any more. */
async function settle(page: Page): Promise<void> {
  await page.waitForTimeout(150);
  await expect.poll(() => page.locator(":is(.skeleton, .loader, .loading):visible").count()).toBe(0);
}

test.each([
  ["first", "oda"],
  ["second", "amara"],
  ["mill", "lukas"],
  ["first", "a visitor"],
  ["second", "a visitor"],
  ["mill", "a visitor"],
])(
  "every page opens on %s for %s, on a phone and on a desk, without an error of the client",
  async (name, who) => {
    const { accounts } = getClient<MastodonNetwork>();
    const known = accounts.find((one) => one.name === who);
    const account = known?.name;
    const server = accounts.find((one) => one.server.startsWith(`${name}.`))?.server ?? "";
    const things = await findThings(server, known?.accessToken);
    const page = await openClient({ account, viewport: PHONE });
    const errors: string[] = [];
    page.on("pageerror", (error) => errors.push(`${page.url()}: ${error.stack}`));
    page.on("console", (message) => {
      if (message.type() === "error" && !message.text().startsWith("Failed to load resource"))
        errors.push(`${page.url()}: ${message.text()}`);
    });
    for (const address of [...ADDRESSES, ...things]) {
      // Visitors look at a server by naming it.
      const isForAll = /^\/(t|a|s|trending|search|p)\b/.test(address);
      await page.goto(`/#${account || !isForAll ? "" : `/${server}`}${address}`);
      await settle(page);
      const failures = page.locator(":is(.state[role=alert], .state > h1):visible");
      if ((await failures.count()) > 0) errors.push(`${page.url()}: ${await failures.first().textContent()}`);
      await page.setViewportSize(DESK);
      await page.setViewportSize(PHONE);
    }
    expect(errors).toEqual([]);
  },
);

test.each(["oda", undefined])("an address that no page has says so, and leads home (%s)", async (account) => {
  const page = await openClient({ account });
  for (const address of ["/nowhere", "/a/1/b/2", "/login/now"]) {
    await page.goto(`/#${address}`);
    await page.getByRole("heading", { name: "Nothing to see here." }).waitFor();
    await page.getByRole("link", { name: "Go home" }).click();
    await page.locator(account ? "#home-page" : "#welcome").waitFor();
  }
});

test.each(["oda", undefined])("the address of a profile leads to its owner (%s)", async (account) => {
  const server = getClient<MastodonNetwork>().accounts.find(({ name }) => name === "amara")?.server;
  const page = await openClient({ account, path: `/#/https://${server}/@amara` });
  await page.waitForURL(/\/a\/\d+$/);
  await page.getByText("@amara").filter({ visible: true }).first().waitFor();
});
