import { act } from "preact/test-utils";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { initClient } from "../../core/api/clients.ts";
import { stubServer } from "../../core/api/testServer.ts";
import { clearPage, draw } from "../../core/kit/testPage.tsx";
import { createStatus } from "../../core/state/testStatuses.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { HttpRoute } from "./HttpRoute.tsx";

const OWN = "one.example";

beforeEach(() => {
  localStorage.accounts = JSON.stringify([createAccount("me", OWN)]);
  initClient({ instance: OWN, accessToken: `token-me-${OWN}` });
});
afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
});

async function paste(address: string) {
  await act(async () => {
    location.hash = `/${address}`;
    await new Promise((resolve) => addEventListener("hashchange", resolve, { once: true }));
  });
}

it("each address is looked up whole, one after the other, and the last one decides", async () => {
  const found: Record<string, object> = {
    "https://blog.example/?p=43": { accounts: [{ id: "7" }], statuses: [] },
  };
  const requests = stubServer(({ url }) => found[url.searchParams.get("q") ?? ""] ?? { statuses: [] });
  location.hash = "/";
  draw(<HttpRoute />);
  await paste("https://blog.example/?p=42");
  await expect.poll(() => document.body.textContent).toContain("Unable to resolve URL");
  await paste("https://blog.example/?p=43");
  await expect.poll(() => location.hash).toBe(`#/${OWN}/a/7`);
  const asked = requests.map(({ url }) => url.searchParams.get("q"));
  expect(asked).toContain("https://blog.example/?p=42");
});

const ANN = "https://a.example/@ann";
const ann = { id: "7", acct: "ann", username: "ann", url: ANN };
const statuses = [createStatus("5", { content: `<p>Look at ${ANN}/media</p>` })];
const busy = "https://busy.example/@ann/9";

it.each([
  ["a page of the client", "https://client.example/#/a.example/s/9", {}, "#/a.example/s/9"],
  [
    "somebody of whom the own server knows only a mention",
    `${ANN}/media`,
    { [`${OWN}/api/v2/search`]: { statuses }, "a.example/api/v1/accounts/lookup": ann },
    "#/a.example/a/7",
  ],
  [
    "a post whose server says nothing",
    busy,
    {
      "busy.example/api/v1/statuses/9": new Promise<null>(() => {}),
      [`${OWN}/api/v2/search`]: { statuses: [createStatus("5", { url: busy, content: busy })] },
    },
    `#/${OWN}/s/5?view=full`,
  ],
])("finds %s", async (_what, address, answers: Record<string, object>, route) => {
  stubServer(({ url }) => {
    const query = url.searchParams.get("q") ?? address;
    return query === address ? answers[url.host + url.pathname] : undefined;
  });
  location.hash = "/";
  draw(<HttpRoute />);
  await paste(address);
  await expect.poll(() => location.hash).toBe(route);
});
