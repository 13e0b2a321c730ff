import { afterEach, expect, it, vi } from "vitest";
import { initClient } from "../../core/api/clients.ts";
import { stubServer } from "../../core/api/testServer.ts";
import { clearPage, draw } from "../../core/kit/testPage.tsx";
import { askForHomePage } from "../../core/start/earlyHomePage.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { Following } from "./Following.tsx";
import { Following2 } from "./Following2.tsx";

const SERVER = "one.example";
const createPost = (id: string, more: object = {}) => ({
  id,
  content: `Post ${id}`,
  visibility: "public",
  created_at: "2026-01-01T00:00:00Z",
  account: { id: "a", acct: "ann", username: "ann" },
  ...more,
});

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
  localStorage.clear();
});

it.each([
  ["growing", Following],
  ["paged", Following2],
])(
  "right after a sign-in the %s timeline has its boosts on servers that want to be asked for them",
  async (_name, Page) => {
    localStorage.accounts = JSON.stringify([createAccount("me", SERVER)]);
    localStorage.instances = JSON.stringify({
      [SERVER]: { domain: SERVER, version: "3.5.3 (compatible; Pixelfed 0.12.5)" },
    });
    const client = initClient({ instance: SERVER, accessToken: `token-me-${SERVER}` });
    const posts = [createPost("2", { reblog: createPost("boosted") }), createPost("1")];
    stubServer(({ url }) => {
      if (!url.pathname.endsWith("/timelines/home")) return null;
      if (url.searchParams.has("max_id")) return [];
      return url.searchParams.get("include_reblogs") === "true" ? posts : posts.slice(1);
    });
    await askForHomePage(client);
    draw(<Page />);
    await expect.poll(() => document.body.textContent).toContain("Post 1");
    expect(document.body.textContent).toContain("Post boosted");
  },
);
