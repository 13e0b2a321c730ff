/*
 * Runs the hover card service in a real browser on a made-up data layer, and checks when the card
 * opens, stays and closes. Each test gets a new service and begins with the pointer on a text that
 * stands for no account. As the timeouts are faked, a test can stop one millisecond short of the
 * 500 before showing or the 150 before hiding, and then take the last step. Animation frames stay
 * real, and the tests wait for them before they look at the card.
 */
import "../../styles/base.css";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { InteractionHandlers } from "../../interactionHandlers/interactionHandlers.ts";
import { makeAccount, makeDataLayer } from "../../ui/testKit.ts";
import type { ProfileHoverCard } from "./profile-hover-card.ts";
import { ProfileHoverCardService } from "./profileHoverCardService.ts";

// The card is full of links, and a test's page must not leave.
document.addEventListener("click", (event) => event.preventDefault());

let service: ProfileHoverCardService;
const root = document.createElement("div");
/**
 * Shared by the tests and not cleared here, so a second test that clicks Follow has to mind the
 * calls counted before it.
 */
const handleFollow = vi.fn();

/** Elements far from each other, so that the card of one covers none of the others. */
function setUp() {
  const dataLayer = makeDataLayer({
    getProfile: async (did: string) => ({
      ...makeAccount(did.replace("did:plc:", "")),
      followersCount: 1,
      followsCount: 1,
    }),
  });
  // The card offers no Follow button to a visitor, so somebody has to be signed in.
  dataLayer.dataStore.$currentUser.set(makeAccount("me") as never);
  service = new ProfileHoverCardService(dataLayer, {
    profileInteractionHandler: { handleFollow },
  } as unknown as InteractionHandlers);
  root.innerHTML = `<a data-hover-did="did:plc:ann" style="position:fixed;top:10px;left:10px">Ann</a>
    <a data-hover-did="did:plc:ben" style="position:fixed;top:10px;left:600px">Ben</a>
    <a data-hover-did="" style="position:fixed;top:400px;left:600px">Nobody</a>
    <p style="position:fixed;top:600px;left:900px">Elsewhere</p>`;
  document.body.append(root);
  service.install(root);
}
const at = (text: string) => page.getByText(text, { exact: true }).first();
const card = () => document.querySelector<ProfileHoverCard>("profile-hover-card");
const isOpen = () => card()?.isOpen ?? false;
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

beforeEach(async () => {
  await page.viewport(1280, 800);
  // The pointer moves for real; only the time that it rests is made up.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  setUp();
  // The real pointer stays where the last test left it. Without this move it could already be on a
  // name when the test wants to enter it.
  await userEvent.hover(at("Elsewhere"));
});
afterEach(() => {
  // Comes before the real timers return, because a timeout made by the faked setTimeout has to be
  // cleared by the faked clearTimeout.
  service.dispose();
  root.remove();
  vi.useRealTimers();
});
const frame = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));

/**
 * Entering a name starts the delay and the import of the card. The import is awaited before the
 * made-up time moves on, so that a slow load can't be mistaken for a closed card.
 */
async function rest(text: string, ms = 500) {
  await userEvent.hover(at(text));
  await vi.dynamicImportSettled();
  await pass(ms);
  await frame();
}

test("the card opens for a pointer that rests, stays while it is in the card, and goes after it", async () => {
  await rest("Ann", 499);
  expect(isOpen()).toBe(false);
  await pass(1);
  await frame();
  expect(isOpen()).toBe(true);
  await frame();
  // Leaving the name starts the 150 ms before hiding, and entering the card calls them off;
  // otherwise the 1000 ms below would close it.
  await userEvent.hover(page.getByText("@ann.example"));
  await pass(1000);
  await frame();
  expect(isOpen()).toBe(true);
  await userEvent.hover(at("Elsewhere"));
  await pass(149);
  await frame();
  expect(isOpen()).toBe(true);
  await pass(1);
  await frame();
  expect(isOpen()).toBe(false);
});

test("the next name waits for its own half second", async () => {
  await rest("Ann");
  // Entering Ben hides Ann's card at once and starts a new delay, so after 499 ms no card is open
  // at all.
  await rest("Ben", 499);
  expect(isOpen()).toBe(false);
  await pass(1);
  await frame();
  expect([isOpen(), card()?.did]).toEqual([true, "did:plc:ben"]);
});

test("following leaves the card open; a click elsewhere in it and a page change close it", async () => {
  await rest("Ann");
  await vi.waitFor(() => expect(page.getByRole("button", { name: "Follow" }).query()).not.toBeNull());
  await userEvent.click(page.getByRole("button", { name: "Follow" }));
  await frame();
  expect(handleFollow).toHaveBeenCalledOnce();
  expect(isOpen()).toBe(true);
  // The release on the handle bubbles up to the card, whose listener dismisses it; the one on
  // Follow was stopped on its way.
  await userEvent.click(page.getByText("@ann.example"));
  await frame();
  expect(isOpen()).toBe(false);

  await userEvent.hover(at("Elsewhere"));
  await rest("Ben");
  expect(isOpen()).toBe(true);
  window.dispatchEvent(new Event("page-transition"));
  await frame();
  expect(isOpen()).toBe(false);
});

test("a name that was redrawn meanwhile, or stands for nobody, has no card", async () => {
  await userEvent.hover(at("Ann"));
  await pass(300);
  // The first link is Ann's. It goes 300 ms into the delay, so when the 500 are over the target is
  // no longer under the root.
  root.querySelector("a")?.remove();
  await pass(1000);
  await frame();
  expect(isOpen()).toBe(false);
  await rest("Nobody");
  expect(isOpen()).toBe(false);
});
