/*
 * Takes plugins through their life in the client: installing, granting permissions, using,
 * changing settings, updating, switching off, uninstalling and previewing. Tests with an account
 * begin without plugins on a plain data file, install from the community list and then look for
 * the plugin's effects on real pages. Page loads in between show that an installed plugin starts
 * again. Where a changed setting has to outlive such a load, the test waits for the saved
 * preferences together with the action. Routes stand in for the weather service, a new release and
 * a foreign repository server.
 */
import { readFile } from "node:fs/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";
import { openWithPlugins } from "./givenPlugins.ts";
import { linkTo, writePost } from "./posts.ts";

const rowOf = (page: Page, pluginId: string) => page.locator(`.page-visible [data-plugin-id="${pluginId}"]`);
const mainPost = (page: Page) => page.locator(".page-visible .large-post");
const sidebar = (page: Page) => page.getByRole("navigation", { name: "Main" });

/** A page that is left at once would take an unsaved change along. */
const whenSaved = (page: Page) => page.waitForResponse("**/app.bsky.actor.putPreferences");

/** Whatever is installed here stays in this page, so that the next run begins like this one. */
const openWithoutPlugins = (account: string) => openWithPlugins({}, { account, path: "/version.json" });

/** From the list of community plugins, as somebody would who has heard of it. */
async function install(page: Page, pluginId: string): Promise<void> {
  // Loads the client itself, after the data file on which these tests begin.
  await page.goto("/plugins/community");
  await rowOf(page, pluginId).getByRole("link").click();
  // The exact name keeps out buttons whose names merely contain the word. The outcome is left to
  // the caller, because a plugin that wants permissions asks a question first.
  await page.getByRole("button", { name: "Install", exact: true }).click();
}

test("a plugin adds a page, a menu item, words beside names and settings, and leaves nothing behind", async () => {
  const page = await openWithoutPlugins("pavel");
  await install(page, "notebook");
  await page.getByText("Installed Notebook").waitFor();

  await page.goto("/profile/marta.test");
  // A menu has what is there when it opens.
  await sidebar(page).getByRole("button", { name: "Notebook" }).waitFor();
  await page.locator(".page-visible .profile-card").getByRole("button", { name: /more/i }).click();
  await page.getByText("Write a note").click();
  await page.locator("dialog textarea").fill("Met at the harbour");
  // Leaving the field ends the edit before Escape closes the dialog.
  await page.keyboard.press("Tab");
  await page.keyboard.press("Escape");
  // The expected text stops after 15 characters of "Met at the harbour". The match is by
  // substring, so it leaves open what follows; the whole note is looked for on the plugin's own
  // page.
  await page.locator(".page-visible").getByText("✎ Met at the harb").first().waitFor();

  await sidebar(page).getByRole("button", { name: "Notebook" }).click();
  await page.waitForURL("**/plugin/notebook/pages/notes");
  await page.getByText("Met at the harbour").waitFor();

  await page.goto("/plugins/installed");
  await rowOf(page, "notebook").getByRole("link", { name: "Settings for Notebook" }).click();
  // The wait for the answer begins along with the click. Started after it, it could miss a quick
  // answer, and going on without it could cut the request off.
  await Promise.all([whenSaved(page), page.locator(".plugin-own-settings").getByRole("switch").click()]);
  await page.goto("/profile/marta.test");
  // The button shows that the plugin is running again. Without this wait the missing note could
  // just mean that the plugin hadn't started yet.
  await sidebar(page).getByRole("button", { name: "Notebook" }).waitFor();
  expect(await page.getByText("✎ Met at the harb").count()).toBe(0);

  await page.goto("/plugins/installed");
  await rowOf(page, "notebook").getByRole("button", { name: "Uninstall Notebook" }).click();
  // The first button merely opens a question; this one, looked up inside the open dialog, confirms
  // it.
  await page.locator("dialog[open]").getByRole("button", { name: "Uninstall" }).click();
  await page.getByText("Uninstalled Notebook").waitFor();
  expect(await sidebar(page).getByRole("button", { name: "Notebook" }).count()).toBe(0);
  expect(await page.locator("iframe").count()).toBe(0);
});

test("texts read differently and unwanted posts are gone, until the plugins are switched off", async () => {
  // Both posts speak of 5 miles, but just the second has the unwanted word. One feed can thus show
  // that one post is rewritten and the other is gone.
  const { uri } = await writePost("tomas", "The lake is 5 miles from here. Bring a thermos.");
  await writePost("tomas", "Elections again: 5 miles of posters.");
  const page = await openWithoutPlugins("tomas");
  await install(page, "metric");
  await page.getByText("Installed Metric").waitFor();
  await install(page, "quiet-words");
  await page.getByText("Installed Quiet words").waitFor();

  await page.goto(linkTo(uri));
  await mainPost(page).getByText("The lake is 5 miles (8 km) from here.").waitFor();
  await page.goto("/plugin/quiet-words/settings");
  // The word is given in lower case while the post begins with "Elections", so the filter has to
  // ignore case.
  await page.locator(".page-visible input").fill("elections, football");
  await Promise.all([whenSaved(page), page.keyboard.press("Tab")]);
  await page.goto("/");
  // Once the first post is there the feed has loaded, so the absence of the second one means
  // something.
  await page.getByText("5 miles (8 km) from here").first().waitFor();
  await expect.poll(() => page.getByText("Elections again").count()).toBe(0);

  await page.goto("/plugins/installed");
  for (const [pluginId, name] of Object.entries({ metric: "Metric", "quiet-words": "Quiet words" })) {
    await rowOf(page, pluginId).getByRole("switch").click();
    // Waits for the message of one plugin before switching off the next, and before the page is
    // left.
    await page.getByText(`Disabled ${name}`).waitFor();
  }
  await page.goto("/");
  await page.getByText("Elections again: 5 miles of posters.").first().waitFor();
  expect(await page.getByText("(8 km)").count()).toBe(0);
});

test("a plugin reaches the address that it was granted, and an update asks for what is new", async () => {
  const page = await openWithoutPlugins("devika");
  const asked: string[] = [];
  await page.route("https://api.open-meteo.com/**", (route) => {
    asked.push(route.request().url());
    // The plugin shows the second value of each list: 24 and 10 become "Up to 24 °C, rain 10 %".
    const daily = { temperature_2m_max: [20, 24], precipitation_probability_max: [0, 10] };
    // The service lies on another origin, so the browser hands the answer over only with this
    // header.
    return route.fulfill({ json: { daily }, headers: { "access-control-allow-origin": "*" } });
  });
  await install(page, "forecast");
  const question = page.locator("dialog[open]");
  await question.getByText("https://api.open-meteo.com/*").waitFor();
  await question.getByRole("button", { name: "Cancel" }).click();
  // Cancelling counts neither as an installation nor as a failure, and the same button can be
  // pressed again.
  expect(await page.getByText(/^(Installed|Failed)/).count()).toBe(0);
  await page.getByRole("button", { name: "Install", exact: true }).click();
  await question.getByRole("button", { name: "Allow and install" }).click();
  await page.getByText("Installed Forecast").waitFor();
  await sidebar(page).getByRole("button", { name: "Forecast" }).click();
  await page.getByText("Up to 24 °C, rain 10 %").waitFor();
  expect(asked).toHaveLength(1);

  // The author raises the version on the main branch and tags it.
  await page.route("**/practice/forecast/refs/**", async (route) => {
    // The new tag is served from the main branch: "refs/tags/2.0.0/manifest.json" is fetched as
    // "refs/heads/main/manifest.json". Addresses without that tag stay as they are.
    const address = route.request().url().replace("tags/2.0.0", "heads/main");
    const response = await route.fetch({ url: address });
    if (!address.endsWith("manifest.json")) return route.fulfill({ response });
    const manifest = await response.json();
    // Keeps the permissions already granted and sets the actions, so the update's question should
    // name muting but not the weather address.
    const permissions = { ...manifest.permissions, actions: ["mute"] };
    return route.fulfill({ response, json: { ...manifest, version: "2.0.0", permissions } });
  });
  await page.goto("/plugins/installed");
  await page.getByRole("button", { name: "Check for updates" }).click();
  await rowOf(page, "forecast").getByRole("button", { name: "Update" }).click();
  await question.getByText("Mute and unmute accounts on your behalf").waitFor();
  expect(await question.getByText("open-meteo").count()).toBe(0);
  await question.getByRole("button", { name: "Allow and update" }).click();
  await page.getByText("Updated Forecast to v2.0.0").waitFor();
  await sidebar(page).getByRole("button", { name: "Forecast" }).waitFor();
});

test("visitors can try a plugin from a link, and nothing of it stays", async () => {
  // Asks for two plugins at once. The one that needs permissions is turned down with a message,
  // and the other still runs.
  const page = await openClient({ path: "/?plugin-preview=notebook,forecast" });
  await page.getByText('"Forecast" can\'t be previewed because it requires user permissions.').waitFor();
  await page.getByRole("complementary", { name: "Preview mode" }).getByText("Notebook").waitFor();
  await page.goto("/");
  // Waits for a post, so that the missing preview notice isn't just a page that has yet to start.
  await page.locator(".page-visible .small-post").first().waitFor();
  expect(await page.getByRole("complementary", { name: "Preview mode" }).count()).toBe(0);
});

test("a plugin whose repository lies on its author's own server installs like any other", async () => {
  const page = await openWithoutPlugins("mei");
  const headers = { "access-control-allow-origin": "*" };
  await page.route("**/plugins/registry.json", async (route) => {
    const response = await route.fetch();
    const listings: { id: string }[] = await response.json();
    // Just the notebook's listing is pointed elsewhere; the others keep their repositories.
    const moved = listings.map((listing) =>
      listing.id === "notebook" ? { ...listing, repo: "tangled:marta.test/notebook" } : listing,
    );
    return route.fulfill({ response, json: moved });
  });
  // Answers the lookup of the repository record, which names the server that holds the files. The
  // next route plays that server.
  await page.route("**/com.atproto.repo.getRecord?*sh.tangled.repo*", (route) =>
    route.fulfill({ headers, json: { value: { knot: "knot.example", repoDid: "did:plc:notebook" } } }),
  );
  await page.route("https://knot.example/xrpc/sh.tangled.repo.blob?*", async (route) => {
    const query = new URL(route.request().url()).searchParams;
    const file = query.get("path") ?? "";
    // Serves the files of the example plugin from disk. One that can't be read becomes null and is
    // answered with 404, as a server would for an unknown path.
    const body = await readFile(new URL(`../plugin-examples/notebook/${file}`, import.meta.url)).catch(
      () => null,
    );
    return body ? route.fulfill({ headers, body }) : route.fulfill({ status: 404, headers });
  });
  await install(page, "notebook");
  await page.getByText("Installed Notebook").waitFor();
  // The plugin has to start again from its installed state in a fresh document.
  await page.reload();
  await sidebar(page).getByRole("button", { name: "Notebook" }).waitFor();
});
