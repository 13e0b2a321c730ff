/*
 * Checks in a browser that a changed relationship shows in all the places drawn, where the
 * keyboard focus goes after following, and which entries the account menu offers. Two small
 * components, Profile and Menu, connect the real button and menu to useRelatedAccount. Each test
 * signs in one stored account, stubs the server by request method and then clicks through what is
 * on the screen. In most stubs a POST stands for the change and any other request gets the
 * relationships.
 */
import type { mastodon } from "masto";
import { afterEach, expect, it, onTestFinished, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { initClient } from "../../core/api/clients.ts";
import { stubServer } from "../../core/api/testServer.ts";
import { AccountBlock } from "../../core/kit/people/AccountBlock.tsx";
import type { Relationship } from "../../core/kit/people/relationships.ts";
import { clearPage, draw, find } from "../../core/kit/testPage.tsx";
import { createAccount } from "../../core/storage/testStorage.ts";
import { settings } from "../../settings.ts";
import { CollectionAccountActions } from "../collections/CollectionAccountActions.tsx";
import { ReportModal } from "../sheets/ReportModal.tsx";
import { AccountActionsMenu } from "./AccountActionsMenu.tsx";
import { canRemoveFollowers } from "./barPeople.ts";
import { FollowButton } from "./FollowButton.tsx";
import { useRelatedAccount } from "./useRelatedAccount.ts";

/**
 * The cast allows an account with just the properties used here. Its id differs from the "1" of
 * the signed-in user.
 */
const ann = { id: "2", acct: "ann", username: "ann" } as mastodon.v1.Account;

/**
 * The main element can take focus from a script but not with the Tab key, which is what the first
 * test relies on.
 */
function Profile() {
  const related = useRelatedAccount(ann, "a.example", () => {});
  return (
    <main class="deck-container" tabIndex={-1}>
      <FollowButton info={ann} related={related} onFollow={() => {}} />
    </main>
  );
}

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
});

it("leaves the keyboard to the page once somebody is followed", async () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  initClient({ instance: "a.example", accessToken: "token-1-a.example" });
  // The function does nothing at first. The promise below runs its callback at once and puts its
  // own resolve here, so the test decides when the server answers.
  let answer = (_: object) => {};
  const following = new Promise<object>((resolve) => (answer = resolve));
  stubServer(({ method }) => (method === "POST" ? following : [{ id: ann.id, following: false }]));
  draw(<Profile />);
  await page.getByRole("button", { name: "Follow" }).click();
  // The follow request is still open at this point, and no element holds the focus.
  await expect.poll(() => document.activeElement).toBe(document.body);
  answer({ id: ann.id, following: true });
  await expect.element(page.getByRole("button", { name: "Following" })).toBeVisible();
  // Once the answer is in, the focus goes to the page's container, so the next Tab reaches the
  // button inside it instead of starting at the top of the document.
  await expect.poll(() => document.activeElement).toBe(find(".deck-container"));
  await userEvent.tab();
  expect(document.activeElement?.textContent).toContain("Following");
});

it("whoever is blocked along with a report is followed nowhere on the screen any more", async () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  initClient({ instance: "a.example", accessToken: "token-1-a.example" });
  const relationship = { id: ann.id, following: true } as Relationship;
  // The answer to the block says nothing of following, so "Following" has to disappear on the
  // strength of this answer alone.
  stubServer(({ method }) => (method === "POST" ? { id: ann.id, blocking: true } : [relationship]));
  draw(
    <>
      <Profile />
      <AccountBlock account={ann} showStats relationship={relationship} />
      <ReportModal account={ann} onClose={() => {}} />
    </>,
  );
  const facts = page.getByText("Following", { exact: true });
  // One comes from the profile's button and one from the account block; both must be there first,
  // or their absence at the end would prove nothing.
  await expect.poll(() => facts.elements().length).toBe(2);
  await page.getByRole("button", { name: "Block profile" }).click();
  await expect.element(page.getByRole("button", { name: "Follow", exact: true })).toBeVisible();
  expect(facts.elements()).toEqual([]);
});

it("whoever is followed as a member of a collection is so all over the screen", async () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  initClient({ instance: "a.example", accessToken: "token-1-a.example" });
  const relationship = { id: ann.id, following: false } as Relationship;
  stubServer(({ method }) =>
    method === "POST" ? { id: ann.id, following: true } : [{ ...relationship, accounts: [] }],
  );
  const member = { account: ann, instance: "a.example", relationship };
  draw(
    <>
      <Profile />
      <AccountBlock {...member} showStats />
      <CollectionAccountActions {...member} isSelf={false} isCurator={false} onSelfRemove={async () => {}} />
    </>,
  );
  const buttons = page.getByRole("button", { name: "Follow", exact: true });
  await expect.poll(() => buttons.elements().length).toBe(2);
  // The collection's button is drawn after the profile's, so the last one is the member's.
  await buttons.last().click();
  // The click was made in one component, and the others must follow without being drawn anew by
  // the test.
  await expect.poll(() => page.getByText("Following", { exact: true }).elements().length).toBe(2);
  expect(buttons.elements()).toEqual([]);
});

function Menu({ info = ann }) {
  const related = useRelatedAccount(info, "a.example", () => {});
  const nothing = () => {};
  return (
    <AccountActionsMenu
      info={info}
      instance="a.example"
      related={related}
      canShowEndorsements={false}
      showEndorsements={false}
      onShowEndorsements={nothing}
      onOpen={nothing}
    />
  );
}

// What counts is the text of the bio, not its markup: a paragraph with nothing in it offers no
// translation.
it.each([
  ["<p>Tides</p>", true],
  ["<p></p>", false],
])('"Translate bio" stands under "%s": %s', async (note, isOffered) => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  initClient({ instance: "a.example", accessToken: "token-1-a.example" });
  stubServer(() => [{ id: ann.id }]);
  settings.MIRELO_PARLON_INSTANCES = "translator.example";
  // Settings are shared by the whole module, so the value is taken back even when the test fails,
  // or it would reach the tests after it.
  onTestFinished(() => {
    settings.MIRELO_PARLON_INSTANCES = undefined;
  });
  draw(<Menu info={{ ...ann, note }} />);
  await page.getByRole("button", { name: "More" }).click();
  // Waits until the menu is open. Otherwise the case that expects no entry would pass before
  // anything had been drawn.
  await expect.element(page.getByRole("menuitem", { name: "Mention @ann" })).toBeVisible();
  expect(page.getByRole("menuitem", { name: "Translate bio" }).elements()).toHaveLength(isOffered ? 1 : 0);
});

/**
 * Needs an open page with the menu closed. The second click opens the question, and the third, on
 * its answer, sends the request.
 */
const removeFollower = async () => {
  await page.getByRole("button", { name: "More" }).click();
  await page.getByRole("menuitem", { name: "Remove follower…" }).click();
  await page.getByRole("menuitem", { name: /from followers\?/ }).click();
};

it("a follower whose account has been deleted is one no more, and says nothing of what the server can do", async () => {
  // Replaces the browser's dialog, which would hold up the page, and records whether it was
  // called.
  vi.spyOn(window, "alert").mockReturnValue();
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  initClient({ instance: "a.example", accessToken: "token-1-a.example" });
  let isGone = false;
  stubServer(({ method }) => {
    if (method === "POST") isGone = true;
    // The flag is set before this line, so the POST itself is already answered with null. Later
    // requests get an empty list, as for an account that the server no longer knows.
    return isGone ? (method === "POST" ? null : []) : [{ id: ann.id, followed_by: true }];
  });
  draw(<Menu />);
  await removeFollower();
  await expect.element(page.getByText("@ann removed from followers")).toBeVisible();
  expect(alert).not.toHaveBeenCalled();
  // A vanished account must not be taken for a server that lacks the feature, so removing
  // followers stays on offer.
  expect(canRemoveFollowers()).toBe(true);
});

it("a server that can't take a follower away is asked for it once", async () => {
  vi.spyOn(window, "alert").mockReturnValue();
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  initClient({ instance: "a.example", accessToken: "token-1-a.example" });
  // The relationship still says followed_by after the 404, unlike with the deleted account above,
  // and that is how the two cases differ.
  stubServer(({ method }) =>
    method === "POST"
      ? Response.json({ error: "Not Found" }, { status: 404 })
      : [{ id: ann.id, followed_by: true }],
  );
  draw(<Menu />);
  await removeFollower();
  // The entry for removal has no failure text of its own, so the reason comes up in an alert.
  await expect
    .poll(() => vi.mocked(alert).mock.calls.map(String))
    .toEqual(["Error: Your server can't do this."]);
  await page.getByRole("button", { name: "More" }).click();
  await expect.element(page.getByRole("menuitem", { name: /Block/ })).toBeVisible();
  // The account still follows the user, so the entry can be missing only because
  // canRemoveFollowers now says no.
  expect(page.getByRole("menuitem", { name: "Remove follower…" }).elements()).toEqual([]);
});
