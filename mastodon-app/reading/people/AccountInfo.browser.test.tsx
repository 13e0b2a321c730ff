import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { page } from "vitest/browser";
import { clientApi, initClient } from "../../core/api/clients.ts";
import { stubServer } from "../../core/api/testServer.ts";
import { clearPage, createPicture, draw, find } from "../../core/kit/testPage.tsx";
import { LoggedInProvider } from "../../core/start/loggedIn.ts";
import { clearEntries } from "../../core/state/entries.ts";
import { states } from "../../core/state/states.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { AccountInfo } from "./AccountInfo.tsx";

const OWN = "a.example";
const createAnswer = (note: string, postsCount: number) => ({
  id: "2",
  acct: "ann",
  username: "ann",
  url: "https://a.example/@ann",
  note: `<p>${note}</p>`,
  followers_count: 1,
  following_count: 1,
  statuses_count: postsCount,
});

/** An account as the client keeps it. Each has an id of its own: what a server said of one last is remembered. */
const createAnn = (id: string, more: object = {}) =>
  ({ ...createAnswer("", 4), followersCount: 1, followingCount: 1, statusesCount: 4, id, ...more }) as never;

// The page keeps the account that it first speaks for.
beforeEach(() => {
  localStorage.accounts = JSON.stringify([createAccount("1", OWN)]);
  initClient({ instance: OWN, accessToken: `token-1-${OWN}` });
});

afterEach(() => {
  clearPage();
  clearEntries(states.accounts);
  vi.unstubAllGlobals();
});

it("leads from an account that can't be drawn to its page", () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const damaged = { id: "3", acct: "eve", url: "https://b.example/@eve", note: "", fields: [null] };
  draw(<AccountInfo account={damaged as never} instance={OWN} />);
  const link = find<HTMLAnchorElement>(".ui-state a");
  expect([link.textContent, link.href]).toEqual(["Go to account page", "https://b.example/@eve"]);
});

it("shows an account as its server has described it last, whatever post it was opened from", async () => {
  const answers = [createAnswer("Old", 4), createAnswer("New", 3)];
  stubServer(({ url }) => (url.pathname.endsWith("/accounts/2") ? answers.shift() : []));
  const fetchAnn = () => clientApi().masto.v1.accounts.$select("2").fetch();
  const old = await fetchAnn();
  draw(<AccountInfo key="first" account={old} instance={OWN} />);
  expect(find(".note").textContent).toBe("Old");
  await fetchAnn();
  // She has deleted a post since.
  draw(<AccountInfo key="second" account={old} instance={OWN} />);
  expect(find(".note").textContent).toBe("New");
});

it("what a stranger's server makes of somebody never stands beside how the user stands to them", async () => {
  const told = createAnn("8", { acct: "ann@b.example", url: "https://b.example/@ann", note: "Made up" });
  const known = { ...createAnswer("Real", 4), id: "9", acct: "ann@b.example" };
  stubServer(({ url }) => {
    if (url.pathname.endsWith("/search")) return { accounts: [known], statuses: [], hashtags: [] };
    return url.pathname.endsWith("/relationships") ? [{ id: "9", followedBy: true }] : [];
  });
  draw(<AccountInfo account={told} instance="evil.example" />);
  await expect.poll(() => document.body.textContent).toContain("Follows you");
  expect(find(".note").textContent).toBe("Real");
});

it("says what the pictures of an account show", () => {
  stubServer(() => []);
  const pictures = { avatar: createPicture(4), avatarDescription: "Ann laughs", headerDescription: "A pier" };
  const ann = createAnn("5", pictures);
  const listTexts = () => [...document.querySelectorAll("img")].map(({ alt }) => alt);
  draw(<AccountInfo account={createAnn("4", { ...pictures, header: createPicture(4) })} instance={OWN} />);
  expect(listTexts()).toEqual(["A pier", "Ann laughs"]);
  clearPage();
  // Without a header her avatar stands there, too.
  draw(<AccountInfo account={ann} instance={OWN} />);
  expect(listTexts()).toEqual(["", "Ann laughs"]);
  clearPage();
  draw(<AccountInfo account={ann} instance={OWN} standalone />);
  expect(find(".account-menu-button").ariaDescription).toBe("Ann laughs");
});

it("the numbers of a profile and their words stand on one line", () => {
  stubServer(() => []);
  draw(<AccountInfo account={createAnn("6")} instance={OWN} />);
  const numbers = [...document.querySelectorAll(".account-counts b")];
  expect(numbers).toHaveLength(3);
  expect(new Set(numbers.map((number) => number.getBoundingClientRect().bottom)).size).toBe(1);
});

it("a press on a count that asks for another tab opens nothing in this one", async () => {
  stubServer(() => []);
  draw(<AccountInfo account={createAnn("6")} instance={OWN} />);
  const followers = find(".account-counts a");
  const press = (ctrlKey: boolean) => {
    // The test's own page stays.
    followers.addEventListener("click", (event) => event.preventDefault(), { once: true });
    followers.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true, ctrlKey }));
    return new Promise((resolve) => setTimeout(resolve, 10));
  };
  states.showGenericAccounts = false;
  await press(true);
  expect(states.showGenericAccounts).toBe(false);
  await press(false);
  expect(states.showGenericAccounts).toMatchObject({ id: "followers" });
  states.showGenericAccounts = false;
});

it("takes its colours from the four corners of the header, however large that is", async () => {
  stubServer(() => []);
  const corners = ["rgb(220, 40, 40)", "rgb(40, 220, 40)", "rgb(40, 40, 220)", "rgb(220, 220, 40)"];
  const canvas = document.createElement("canvas");
  canvas.width = canvas.height = 4000;
  const context = canvas.getContext("2d");
  for (const [index, color] of corners.entries()) {
    if (context) context.fillStyle = color;
    context?.fillRect((index % 2) * 2000, Math.floor(index / 2) * 2000, 2000, 2000);
  }
  draw(<AccountInfo account={createAnn("7", { header: canvas.toDataURL() })} instance={OWN} />);
  const listColors = () =>
    [1, 2, 3, 4].map((corner) =>
      find(".account-info")
        .style.getPropertyValue(`--header-color-${corner}`)
        .replace(/, [^,]*$/, ")"),
    );
  await expect.poll(listColors).toEqual(corners.map((color) => color.replace("rgb", "rgba")));
});

it("on a phone the buttons stand at once where the compose button will leave them free", async () => {
  await page.viewport(390, 800);
  stubServer(() => []);
  draw(
    <LoggedInProvider value={true}>
      <AccountInfo account={createAnswer("", 4) as never} instance={OWN} standalone />
    </LoggedInProvider>,
  );
  expect(document.querySelector("#compose-button")).toBeNull();
  expect(find(".related-buttons").getBoundingClientRect().right).toBeLessThan(318);
  await page.viewport(1280, 800);
});
