/*
 * Drives profile pages in a browser, as several signed-in accounts and as a visitor, and checks
 * tabs, avatars, editing, blocking, labels and what the public may see. The locator helpers build
 * on one another: each starts from the visible page, and posts narrows further to the feed that is
 * open. Several tests change records on the network, so they either arrange their own cleanup or
 * begin by putting right what an earlier run left behind.
 */
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { openClient } from "../../tools/flow.ts";
import { getNetwork } from "./network.ts";
import { deleteNewestRecord } from "./posts.ts";

/**
 * Dialogs are looked up from the page itself, since they are not expected inside the visible
 * screen.
 */
const shown = (page: Page) => page.locator(".page-visible");
/**
 * Feeds of tabs that are not open stay in the document with the hidden attribute. Without the
 * exclusion, a post of a background tab could be taken for one on screen.
 */
const posts = (page: Page) => shown(page).locator(".feed-container:not([hidden]) .feed-item");
const tab = (page: Page, name: string) => shown(page).getByRole("tab", { name, exact: true });
const button = (page: Page, name: string) => shown(page).getByRole("button", { name, exact: true });

/** Collects what the page asks the network for from now on. */
function watchRequests(page: Page): string[] {
  // The listener goes on adding to this same array after it is returned, so a caller has to empty
  // it in place to start counting afresh.
  const names: string[] = [];
  page.on("request", (request) => {
    // The name ends at the first character that is no letter, digit, underscore or dot:
    // "/xrpc/app.bsky.actor.getProfile?actor=x" gives "app.bsky.actor.getProfile".
    const name = /\/xrpc\/([\w.]+)/.exec(request.url())?.[1];
    // The end anchor belongs to getProfile alone, so getProfiles is not counted, while the other
    // two may stand anywhere in the name.
    if (name && /getAuthorFeed|getActorLikes|getProfile$/.test(name)) names.push(name);
  });
  return names;
}

test("tabs that wait in the background open without a request, and so does the way back", async () => {
  const page = await openClient({ account: "marta", path: "/profile/aiko.test" });
  await posts(page).first().waitFor();
  // These posts lie in a hidden container and cannot become visible, so the wait is for their
  // presence in the document.
  await shown(page).locator(".feed-container[hidden] .feed-item").first().waitFor({ state: "attached" });
  await page.waitForLoadState("networkidle");
  const requests = watchRequests(page);
  await tab(page, "Media").click();
  await posts(page).first().waitFor();
  await shown(page)
    .getByRole("link", { name: /followers$/ })
    .first()
    .click();
  await shown(page).locator(".profile-row").first().waitFor();
  // From here on the list holds what the way back asks for, without the requests of the followers
  // page.
  requests.length = 0;
  await page.goBack();
  await posts(page).first().waitFor();
  expect(await tab(page, "Media").getAttribute("aria-selected")).toBe("true");
  expect(requests).toEqual([]);
});

test("the tabs stay at the top with a way back, and a press on the open one leads up", async () => {
  const page = await openClient({
    account: "marta",
    path: "/profile/aiko.test",
    viewport: { width: 390, height: 844 },
  });
  // A page with too few posts would be too short to scroll down to 1500.
  await posts(page).nth(3).waitFor();
  await page.evaluate(() => window.scrollTo(0, 1500));
  await shown(page).locator(".profile-tabs.stuck").waitFor();
  const first = await tab(page, "Posts").boundingBox();
  const back = await button(page, "Back").boundingBox();
  // Back may reach at most 16 pixels into the tab's box: with the tab at 48, it may end at 64. An
  // element that is not visible has a null box, which fails the comparison with true.
  expect(back && first && back.x + back.width <= first.x + 16).toBe(true);
  await tab(page, "Posts").click();
  await expect.poll(() => page.evaluate(() => window.scrollY)).toBe(0);
});

test("faces show where the image service knows no small ones, also after an outage", async () => {
  // The client starts at an address other than the profile, so that the route below is in place
  // before the first avatar is requested.
  const page = await openClient({ account: "marta", path: "/version.json" });
  await page.route("**/img/avatar_thumbnail/**", (route) => route.fulfill({ status: 400 }));
  await page.goto("/profile/aiko.test");
  const face = shown(page).locator(".profile-card .avatar-image").first();
  // An image that failed to load also counts as complete, but its natural width is 0, so the width
  // is what proves that a picture arrived.
  const isShown = () =>
    face.evaluate((image) => image instanceof HTMLImageElement && image.complete && image.naturalWidth > 150);
  await expect.poll(isShown).toBe(true);
  await page.evaluate(() => window.dispatchEvent(new Event("online")));
  // Checked once and without polling, because a picture that vanished and came back would slip
  // through a poll.
  expect(await isShown()).toBe(true);
});

test("somebody without a profile gives themselves a name", async () => {
  const page = await openClient({ account: "lars", path: "/profile" });
  // Registered before anything is saved, so the cleanup runs even when a later step fails.
  onTestFinished(() => deleteNewestRecord("lars", "app.bsky.actor.profile"));
  await button(page, "Edit Profile").click();
  // The last four digits of the clock set this run's name apart: 1700000012345 gives "Lars 2345".
  const name = `Lars ${Date.now() % 10_000}`;
  await page.getByLabel("Display Name").fill(name);
  await page.getByRole("button", { name: "Save", exact: true }).click();
  await page.getByText("Profile updated").waitFor();
  await page.locator("edit-profile-dialog").waitFor({ state: "detached" });
  await shown(page).getByRole("heading", { name }).waitFor();
  expect(await page.title()).toContain(`${name} (@lars.test)`);

  // A page left open knows nothing of what another device writes.
  const phone = await openClient({ account: "lars", path: "/profile" });
  await button(phone, "Edit Profile").click();
  await phone.getByLabel("Description").fill("Mends nets");
  await phone.getByRole("button", { name: "Save", exact: true }).click();
  await phone.getByText("Profile updated").waitFor();
  const query = `${getNetwork().urls.appView}/xrpc/app.bsky.actor.getProfile?actor=lars.test`;
  // The server must know the new description before the first page opens its dialog, or that
  // dialog could rightly show the old state.
  await expect.poll(async () => (await fetch(query)).text()).toContain("Mends nets");
  await button(page, "Edit Profile").click();
  await expect.poll(() => page.getByLabel("Description").inputValue()).toBe("Mends nets");
});

test("a block hides the posts, and its end brings them back, and the follow", async () => {
  const page = await openClient({ account: "wren", path: "/profile/pavel.test" });
  // A try that broke off has left its block.
  const unblock = button(page, "Unblock");
  // Either sign means that the profile has loaded. The visibility check that follows does not
  // wait, so without this it could miss a block that is still on its way.
  await posts(page).or(unblock).first().waitFor();
  if (await unblock.isVisible()) await unblock.click();
  await posts(page).first().waitFor();
  // Matches "Follow" and "Follow back" but not "Following", so a follow left by an earlier run is
  // not undone by the click.
  const follow = shown(page).getByRole("button", { name: /^Follow( back)?$/ });
  if (await follow.isVisible()) await follow.click();
  await button(page, "Following").waitFor();
  await button(page, "More options").click();
  await page.getByText("Block Account", { exact: true }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Block", exact: true }).click();
  await shown(page).getByText("You are blocking this user").waitFor();
  await shown(page).getByText("Posts hidden").waitFor();
  await page.getByText("Account blocked").waitFor();
  // Reloading on each poll takes the answer from a fresh page and not from what the old one
  // remembered. The options button is awaited because the visibility check answers at once.
  const readsBlock = async () => {
    await page.reload();
    await button(page, "More options").waitFor();
    return unblock.isVisible();
  };
  await expect.poll(readsBlock).toBe(true);
  await unblock.click();
  await posts(page).first().waitFor();
  // Nobody pressed Follow again, so this label shows that the follow outlasted the block.
  await button(page, "Following").waitFor();
});

test("a labeler's labels are set on its own page", async () => {
  const page = await openClient({ account: "reem", path: "/profile/spoilers.test" });
  const choice = shown(page).getByRole("group", { name: "Spoiler" }).getByRole("button", { name: "Hide" });
  const subscribe = button(page, "Subscribe");
  await subscribe.or(button(page, "Subscribed")).waitFor();
  if (await subscribe.isVisible()) await subscribe.click();
  await choice.click();
  await expect.poll(() => choice.getAttribute("aria-pressed")).toBe("true");
  await page.getByText("Subscribed to labeler").waitFor({ state: "detached" });
  await button(page, "Subscribed").click();
  await subscribe.waitFor();
  // Counting does not wait, so it comes after the Subscribe button is back.
  expect(await choice.count()).toBe(0);
});

test("visitors see who wants to be seen", async () => {
  const page = await openClient({ path: "/profile/aiko.test" });
  await posts(page).first().waitFor();
  expect(await shown(page).getByRole("tab").allTextContents()).toEqual(["Posts", "Media"]);
  await page.goto("/profile/quiet.test");
  await shown(page).getByText("Sign-In Required").waitFor();
  await page.goto("/profile/nobody.test");
  await shown(page).getByText("Invalid handle").waitFor();
  // The page moves on to the sign-in address by itself, which could interrupt a wait for the full
  // load.
  await page.goto("/profile", { waitUntil: "commit" });
  await expect.poll(() => page.url()).toContain("/login");
});
