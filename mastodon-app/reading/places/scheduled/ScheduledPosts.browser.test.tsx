import { act } from "preact/test-utils";
import { afterEach, expect, it, vi } from "vitest";
import { initClient } from "../../../core/api/clients.ts";
import { stubServer } from "../../../core/api/testServer.ts";
import { clearPage, draw, find } from "../../../core/kit/testPage.tsx";
import { states } from "../../../core/state/states.ts";
import { createAccount } from "../../../core/storage/testStorage.ts";
import { ScheduledPosts } from "./ScheduledPosts.tsx";

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
});

it("posts for later that could not be loaded anew stay, and say so", async () => {
  localStorage.accounts = JSON.stringify([createAccount("me", "a.example")]);
  initClient({ instance: "a.example", accessToken: "token-me-a.example" });
  const post = {
    id: "1",
    scheduled_at: "2999-01-01T00:00:00Z",
    params: { text: "Later" },
    media_attachments: [],
  };
  let isBroken = false;
  stubServer(({ url }) => {
    if (!url.pathname.endsWith("/scheduled_statuses")) return null;
    return isBroken ? Response.json({ error: "Broken" }, { status: 500 }) : [post];
  });
  draw(<ScheduledPosts />);
  await expect.poll(() => document.body.textContent).toContain("Later");
  isBroken = true;
  act(() => void states.reloadScheduledPosts++);
  await expect
    .poll(() => document.querySelector("[role=alert]")?.textContent)
    .toContain("Unable to load posts");
  expect(document.body.textContent).toContain("Later");
  isBroken = false;
  act(() => find("[role=alert] button").click());
  await expect.poll(() => document.querySelector("[role=alert]")).toBeNull();
});
