/*
 * Follows juno, and once oda, through what the client offers around a person: following, muting,
 * blocking, reporting, editing a profile, lists, codes, pictures and the notes on missing posts.
 * Most tests reach somebody through openPerson, which leaves the account's sheet open, and then
 * work with button and choose inside it. Where the server has to fail, a test either sets a rule
 * on PracticeControl or wraps the page's fetch with loseAnswer. Those that change a relationship
 * call beginAnew first, because the server may still remember an earlier run.
 */
import type { Page } from "playwright-core";
import { encodeQR } from "qr";
import { expect, onTestFinished, test } from "vitest";
import { PracticeControl } from "../../practice/control.ts";
import type { MastodonNetwork } from "../../practice/mastodon/index.ts";
import { resolveLocalhostNames } from "../../practice/shared/localhostNames.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { actAs } from "./actAs.ts";
import { loseAnswer } from "./loseAnswer.ts";

/** An origin of its own: the other flows notice nothing of what the server does to these. */
const HOST = "people.localhost";

/** Opens the sheet of somebody who is found by name. */
async function openPerson(page: Page, name: string): Promise<void> {
  // Goes by way of the search, and returns when the sheet has its buttons, which the callers press
  // next.
  await page.goto(`/#/search?q=${name}&type=accounts`);
  await page.locator(`.account-block[title*="${name}"]`).first().click();
  await page.locator(".account-sheet .related-buttons").waitFor();
}

/**
 * Looks inside the sheet only, so that a button of the same name on the page below is not pressed.
 */
const button = (page: Page, name: string | RegExp) =>
  page.locator(".account-sheet").getByRole("button", { name });

/**
 * Presses the items in turn, so a later one may lie in the submenu that an earlier one opens, as
 * with "Mute" and then "1 day". Where a pattern fits several items, the last one is taken.
 */
async function choose(page: Page, ...items: RegExp[]): Promise<void> {
  await button(page, "More").click();
  for (const name of items) await page.getByRole("menuitem", { name }).last().click();
}

/**
 * Ids belong to a server: this gives the one by which the first server knows the account. Its own
 * people are asked for by bare name, others as name@host.
 */
async function findId(acct: string): Promise<string> {
  resolveLocalhostNames();
  const { urls } = getClient<MastodonNetwork>();
  const answer = await fetch(`${urls.first}/api/v1/accounts/lookup?acct=${acct}`);
  return (await answer.json()).id;
}

/** Takes back what a try that broke off has left between juno and somebody of the second server. */
async function beginAnew(name: string): Promise<void> {
  // The undoing is sent to juno's server one call after the other, with the id that the first
  // server has for the account of the second.
  const { urls } = getClient<MastodonNetwork>();
  const id = await findId(`${name}@${new URL(urls.second).host}`);
  for (const end of ["unfollow", "unmute", "unblock"]) await actAs("juno", `accounts/${id}/${end}`);
}

test("somebody who looks over their followers is asked, and the wish can be taken back", async () => {
  // A request left over from before would show "Requested" at once, and there would be no "Follow"
  // to press.
  await beginAnew("priya");
  const page = await openClient({ account: "juno", hostName: HOST });
  await openPerson(page, "priya");
  // The $ keeps the pattern from fitting "Following".
  await button(page, /Follow$/).click();
  await button(page, /Requested/).click();
  await page.getByRole("menuitem", { name: "Withdraw follow request?" }).click();
  await button(page, /Follow$/).waitFor();
});

test("somebody is muted for a day and blocked, and both are taken back", async () => {
  await beginAnew("kenji");
  const page = await openClient({ account: "juno", hostName: HOST });
  await openPerson(page, "kenji");
  // Begins before the menu is used, or the request could be over before anybody waits for it.
  const muting = page.waitForRequest(/\/mute$/);
  // The server does mute, but the client's call fails. The message and the tag below must appear
  // all the same. "/unmute" does not contain "/mute", so taking it back could not be hit by this.
  await loseAnswer(page, "POST", "/mute");
  await choose(page, /^Mute @kenji/, /^1 day$/);
  // A day in seconds: 24 × 60 × 60 = 86,400.
  expect((await muting).postDataJSON()).toEqual({ duration: 86_400 });
  await page.getByText("Muted @kenji for 1 day").waitFor();
  await page.locator(".relation-tags").getByText("Muted").waitFor();
  await choose(page, /^Unmute/);
  // The first item opens the question and the second confirms it; the ellipsis and the question
  // mark tell them apart.
  await choose(page, /^Block @kenji…/, /^Block @kenji\?/);
  await page.locator(".relation-tags").getByText("Blocked").waitFor();
  await choose(page, /^Unblock/);
  await page.getByText("Unblocked @kenji").waitFor();
});

test("a profile is reported with the rule that it breaks", async () => {
  const page = await openClient({ account: "juno", hostName: HOST });
  await openPerson(page, "hal");
  await choose(page, /^Report/);
  const form = page.locator("#report-modal-container");
  // Comes before the rule, which is a detail of this reason.
  await form.getByLabel("Server rule violation").check();
  await form.getByLabel("No advertising").check();
  await form.getByLabel("Additional info").fill("Sells boats in every answer.");
  const reporting = page.waitForRequest(/\/reports$/);
  await form.getByRole("button", { name: "Send Report", exact: true }).click();
  // The array must hold exactly one id, that of the rule that was ticked.
  expect((await reporting).postDataJSON()).toMatchObject({
    category: "violation",
    rule_ids: [expect.any(String)],
  });
  await page.getByText("Profile reported").waitFor();
  await form.waitFor({ state: "detached" });
});

// The first attempt to save gets a 500. The form must stay open with its contents, so that
// pressing "Save" again, without typing, is enough.
test("a profile keeps what was typed when the first try to save it fails", async () => {
  const { urls, clientUrl } = getClient<MastodonNetwork>();
  const control = new PracticeControl(urls.first);
  onTestFinished(() => control.clear());
  const page = await openClient({ account: "juno", hostName: HOST });
  page.on("dialog", (dialog) => dialog.accept());
  await page.getByRole("button", { name: "Menu" }).first().click();
  await page.getByRole("menuitem", { name: "Profile" }).click();
  await page.locator(".account-info").getByRole("button", { name: "Edit profile" }).click();
  const form = page.locator("#edit-profile-container");
  // The time makes the words differ from those an earlier run has saved, so finding them proves
  // this save.
  const words = `Counts gulls since ${Date.now()}`;
  await form.getByLabel("Bio").fill(words);
  const labels = form.getByRole("textbox", { name: "Label" });
  // A run before may have left its own.
  if ((await labels.count()) === 0) await form.getByRole("button", { name: "Add field" }).click();
  // The last field is either the one just added or one that was there before, and is overwritten
  // in both cases.
  await labels.last().fill("Boots");
  const boots = `Two, since ${Date.now()}`;
  await form.getByRole("textbox", { name: "Content" }).last().fill(boots);
  const origin = clientUrl.replace("localhost", HOST);
  // Counts for a single request, so the second press reaches the real server.
  await control.add({ match: "/api/v1/profile", origin, times: 1, answer: { status: 500 } });
  await form.getByRole("button", { name: "Save" }).click();
  await page.locator(".toastify.alert").first().waitFor();
  await form.getByRole("button", { name: "Save" }).click();
  await form.waitFor({ state: "detached" });
  await page.locator(".account-info .note").getByText(words).waitFor();
  await page.locator(".profile-fields").getByText(boots).waitFor();
});

// The file mixes accounts that are already here, new ones and broken ones. Only the new and whole
// ones may be added, and no token from the file may reach the storage.
test("of a file with 500 accounts those join that are new and whole, without their tokens", async () => {
  const page = await openClient({ account: "juno", hostName: HOST });
  await page.locator("#home-page .timeline-item").first().waitFor();
  const own = await page.evaluate(() => JSON.parse(localStorage.getItem("accounts") ?? "[]"));
  // The token has a value that occurs nowhere else, so that it can be searched for in the storage
  // afterwards.
  const createRecord = (number: number) => ({
    info: { id: `${number}`, acct: `person${number}`, username: `person${number}`, displayName: "", url: "" },
    instanceURL: "elsewhere.example",
    accessToken: "stolen",
    createdAt: 1,
  });
  // Beside juno's own there are 496 good records and four broken ones, 500 together. The broken
  // ones are a null, one without id and name, one without a server, and one whose display name is
  // a number.
  const accounts = [
    ...own,
    ...Array.from({ length: 496 }, (_, number) => createRecord(number)),
    null,
    { info: {}, instanceURL: "x.example" },
    { info: { id: "7", acct: "no server" } },
    { info: { id: "8", acct: "eight", displayName: 8 }, instanceURL: "x.example" },
  ];
  await page.getByRole("button", { name: "Menu" }).first().click();
  await page.getByRole("menuitem", { name: /^Accounts/ }).click();
  await page.getByRole("button", { name: "Import/export" }).click();
  const file = {
    name: "accounts.json",
    mimeType: "application/json",
    buffer: Buffer.from(JSON.stringify({ accounts })),
  };
  await page.locator("#import-export-accounts-container input[type=file]").setInputFiles(file);
  await page.getByText("Existing", { exact: true }).waitFor();
  await page.getByRole("button", { name: "Import 496 accounts" }).click();
  // With one account before, 1 + 496 = 497 are expected: neither the known one twice nor any of
  // the broken four.
  await expect
    .poll(() => page.evaluate(() => JSON.parse(localStorage.getItem("accounts") ?? "[]").length))
    .toBe(own.length + 496);
  expect(await page.evaluate(() => localStorage.getItem("accounts"))).not.toContain("stolen");
  // The sheet that the import began in lies open below it.
  await expect.poll(() => page.locator(".accounts-list > li").count()).toBe(own.length + 496);
});

test("a code before the camera opens the profile that it names", async () => {
  const page = await openClient({ account: "juno", hostName: HOST });
  const address = `${getClient<MastodonNetwork>().urls.first}/@oda`;
  // Gives rows of true and false, with a light border four squares wide that readers need to find
  // the code.
  const rows = encodeQR(address, "raw", { border: 4 });
  // Draws the code on a canvas and passes the canvas off as the camera. The picture is drawn again
  // every 50 milliseconds, because a captured canvas gives new frames only when something is
  // painted on it.
  await page.evaluate((rows) => {
    const canvas = document.createElement("canvas");
    canvas.width = canvas.height = 480;
    const context = canvas.getContext("2d");
    // A code of 25 squares has 33 rows with its border, which makes about 14.5 pixels for a
    // square. The extra pixel in fillRect covers the seams that such fractions leave.
    const size = 480 / rows.length;
    setInterval(() => {
      if (!context) return;
      context.fillStyle = "#fff";
      context.fillRect(0, 0, 480, 480);
      context.fillStyle = "#000";
      for (const [y, row] of rows.entries()) {
        for (const [x, isDark] of row.entries())
          if (isDark) context.fillRect(x * size, y * size, size + 1, size + 1);
      }
    }, 50);
    // Lasts as long as this document does: a full load would bring the browser's own camera
    // function back.
    navigator.mediaDevices.getUserMedia = async () => canvas.captureStream(20);
  }, rows);
  // The sheet of ilse is only the way to the scanner; the code itself names oda.
  await openPerson(page, "ilse");
  await choose(page, /^QR code/);
  await page.getByRole("button", { name: "Scan QR code" }).click();
  await page.getByText(address, { exact: true }).waitFor();
  await page.getByRole("button", { name: "View profile" }).click();
  await expect.poll(() => page.url()).toMatch(/\/a\/\w+$/);
});

test("a picture closes with a swipe down, Escape and a press beside it; an enlarged one follows the finger", async () => {
  const viewport = { width: 390, height: 844 };
  const page = await openClient({ account: "juno", hostName: HOST, viewport, context: { hasTouch: true } });
  // Playwright's touchscreen can only tap, so the swipe is sent to the browser as raw touch
  // events.
  const screen = await page.context().newCDPSession(page);
  async function swipeDown() {
    for (const [type, y] of [
      ["touchStart", 400],
      ["touchMove", 460],
      ["touchMove", 540],
      ["touchEnd", undefined],
    ] as const) {
      // The end of a touch has no position, and the protocol wants an empty list for it.
      const touchPoints = y ? [{ x: viewport.width / 2, y }] : [];
      await screen.send("Input.dispatchTouchEvent", { type, touchPoints });
    }
  }
  await openPerson(page, "ilse");
  await page.locator(".account-sheet .account-block").first().click();
  const viewer = page.locator(".media-modal");
  const picture = viewer.locator("img");
  async function openPicture() {
    await page.locator(".account-menu-button").click();
    await page.getByRole("menuitem", { name: "View profile image" }).click();
    await picture.waitFor();
  }
  await openPicture();
  await swipeDown();
  await viewer.waitFor({ state: "detached" });

  await openPicture();
  await picture.dblclick();
  await expect.poll(() => viewer.locator(".media-zoom-content").getAttribute("style")).toContain("scale(2)");
  // The same swipe as before, but on the enlarged picture it must move the picture and leave the
  // viewer open.
  await swipeDown();
  expect(await viewer.count()).toBe(1);
  await page.keyboard.press("Escape");
  await viewer.waitFor({ state: "detached" });

  await openPicture();
  // At 390 by 844 this is the point 195, 784, below the picture.
  await page.touchscreen.tap(viewport.width / 2, viewport.height - 60);
  await viewer.waitFor({ state: "detached" });
});

test("a new list whose first answers were lost is there once, under its last name", async () => {
  const page = await openClient({ account: "juno", hostName: HOST });
  await openPerson(page, "ilse");
  await choose(page, /^Add\/Remove from Lists/);
  const sheet = page.locator("#list-add-remove-container");
  await sheet.getByRole("button", { name: "New list" }).click();
  const form = page.locator("#list-add-edit-container");
  const name = `Gulls ${Date.now()}`;
  // The second try finds the list, and fails, too.
  await loseAnswer(page, "PUT");
  // Must be set after the one for PUT. Each call wraps the fetch it finds and puts that one back
  // once it has struck: a lost POST thus uncovers the wrapper for PUT. In the other order the lost
  // POST would restore the plain fetch, and no PUT would ever fail.
  await loseAnswer(page, "POST");
  await form.getByLabel("Name").fill(`${name}? `);
  await form.getByRole("button", { name: "Create" }).click();
  await page.getByText("Unable to create list.").waitFor();
  // The name differs from the first try, so the list that the server already made has to be
  // renamed.
  await form.getByLabel("Name").fill(name);
  await form.getByRole("button", { name: "Create" }).click();
  await sheet.getByRole("button", { name }).click();
  await sheet.getByRole("button", { name, pressed: true }).waitFor();
  // A plain string matches part of a name, so a second list left under the first name, with its
  // question mark, would be counted too.
  expect(await sheet.getByRole("button", { name }).count()).toBe(1);
});

test("on a phone nothing lies over the main button of a profile, or over an open menu", async () => {
  const viewport = { width: 390, height: 844 };
  const page = await openClient({ account: "oda", hostName: HOST, path: "/#/a/1", viewport });
  const edit = page.getByRole("button", { name: "Edit profile" });
  await edit.waitFor();
  // Something without a box counts as an empty one at the origin. For the compose button that
  // fails the comparison below, since no right edge is less than 0.
  const getBox = async (selector: string) => {
    const box = await page.locator(selector).boundingBox();
    return box ?? { x: 0, y: 0, width: 0, height: 0 };
  };
  const own = await edit.boundingBox();
  // Compares right edge with left edge: a button at 180 that is 120 wide ends at 300, and the
  // compose button must begin beyond that.
  expect((own?.x ?? 0) + (own?.width ?? 0)).toBeLessThan((await getBox("#compose-button")).x);

  await page.locator("#compose-button").click({ button: "right" });
  await page.evaluate(() => Object(window)._showToast("Link copied"));
  await page.locator(".toastify.on").waitFor();
  const menu = await getBox(".szh-menu--state-open");
  // Asked repeatedly, as the message may still be moving in. Its lower edge must end above the
  // menu's upper one.
  await expect
    .poll(async () => {
      const { y, height } = await getBox(".toastify.on");
      return y + height < menu.y;
    })
    .toBe(true);

  // The menu of a post reaches to where messages go meanwhile.
  await page.keyboard.press("Escape");
  await page.goto("/#/");
  // At its upper corner: the first post can be longer than the page.
  const corner = { x: 3, y: 3 };
  await page
    .locator("#home-page .timeline-item .status")
    .first()
    .click({ button: "right", position: corner });
  await page.locator(".szh-menu--state-open").getByText("Copy", { exact: true }).waitFor();
  await page.evaluate(() => Object(window)._showToast({ text: "Post liked", duration: -1 }));
  const notice = page.locator(".toastify.on").filter({ hasText: "Post liked" });
  await notice.waitFor();
  await expect
    .poll(() =>
      notice.evaluate((element) => {
        // Here the two may overlap, and what matters is which lies on top. The topmost element at
        // the middle of the message must belong to the menu.
        const { x, y, width, height } = element.getBoundingClientRect();
        const top = document.elementFromPoint(x + width / 2, y + height / 2);
        return Boolean(top?.closest(".szh-menu--state-open"));
      }),
    )
    .toBe(true);
});

test("nobody passes for silent of whom the server lacks posts, or may not search them", async () => {
  const { urls } = getClient<MastodonNetwork>();
  // The first seven characters of an ISO time are the year and the month, the form that the
  // address takes.
  const month = new Date().toISOString().slice(0, 7);
  const page = await openClient({ account: "juno", hostName: HOST });
  // The address needs the id that the first server uses, so the name is looked up there first.
  const openPosts = async (acct: string, search = "") => {
    await page.goto(`/#/a/${await findId(acct)}${search}`);
  };
  await openPosts("noor", `?month=${month}`);
  await page.getByText("Nothing to see here yet.").waitFor();
  await page.getByText("Some posts may be missing").waitFor();
  await openPosts(`grumble@${new URL(urls.second).host}`);
  await page.getByText("on another server, which may have more posts").waitFor();
  // The same person without the month: the list now comes to its end and needs no warning.
  await openPosts("noor");
  await page.getByText("The end.").waitFor();
  // Does not wait by itself, so it is asked only after "The end." has appeared.
  expect(await page.getByText(/may have more|may be missing/).count()).toBe(0);
});
