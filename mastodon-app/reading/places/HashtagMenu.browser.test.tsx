/*
 * Tests featuring a hashtag on the profile through the real menu, against a stubbed server. One
 * case has the server refuse, the other has its entry replaced behind the menu's back. Both need a
 * stored account, as the item is disabled without one, and a single tag, as the item is missing
 * with more.
 */
import { afterEach, expect, it, vi } from "vitest";
import { page } from "vitest/browser";
import { stubServer } from "../../core/api/testServer.ts";
import { clearPage, draw } from "../../core/kit/testPage.tsx";
import { createAccount } from "../../core/storage/testStorage.ts";
import { HashtagMenu } from "./HashtagMenu.tsx";

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
  localStorage.clear();
});

it("whoever features one hashtag too many hears why it isn't on the profile", async () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  const error = "Validation failed: You have already featured the maximum number of hashtags";
  stubServer(({ url, method }) => {
    if (method === "POST") return Response.json({ error }, { status: 422 });
    return url.pathname.endsWith("/featured_tags") ? [] : { name: "moss", following: false };
  });
  draw(<HashtagMenu tags={["moss"]} instance="a.example" onlyMedia={false} toggleMedia={() => {}} />);
  await page.getByRole("button", { name: "More" }).click();
  await page.getByText("Feature on profile").click();
  // The server's own words must be shown, since they tell the user that the limit is reached.
  await expect.element(page.getByText(error)).toBeVisible();
});

it("one press takes a hashtag off the profile that another device has put there anew", async () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  let featured = [{ id: "4", name: "moss" }];
  stubServer(({ url, method }) => {
    if (url.pathname.endsWith("/featured_tags")) return featured;
    if (method !== "DELETE") return { name: "moss", following: false };
    const isThere = ({ id }: { id: string }) => url.pathname.endsWith(`/${id}`);
    // An id that is no longer there gets null and removes nothing.
    if (!featured.some(isThere)) return null;
    featured = [];
    return {};
  });
  draw(<HashtagMenu tags={["moss"]} instance="a.example" onlyMedia={false} toggleMedia={() => {}} />);
  await page.getByRole("button", { name: "More" }).click();
  const item = page.getByRole("menuitemcheckbox", { name: "Featured on profile" });
  // The menu must have read entry 4 before the list changes, or it would know 5 from the start and
  // the test would prove nothing.
  await expect.element(item).toBeVisible();
  // The press first tries to delete 4, which is gone, then has to find 5 in the list and delete
  // that.
  featured = [{ id: "5", name: "moss" }];
  await item.click();
  await expect.element(page.getByText("Unfeatured on profile")).toBeVisible();
  expect(featured).toEqual([]);
});
