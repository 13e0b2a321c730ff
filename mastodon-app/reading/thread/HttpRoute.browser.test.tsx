import { act } from "preact/test-utils";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { initClient } from "../../core/api/clients.ts";
import { stubServer } from "../../core/api/testServer.ts";
import { clearPage, draw } from "../../core/kit/testPage.tsx";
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
