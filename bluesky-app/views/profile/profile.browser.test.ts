/*
 * Opens the real profile screen in a browser, against an API made of plain functions, and checks
 * what the reader sees and which requests are sent. openProfile supplies answers for a healthy
 * account, and each test replaces just the ones it is about. Several tests hand in their own data
 * layer, so that something is stored before the page opens or can be changed while it is shown.
 * The screen is kept in one shared variable, which text() reads and the cleanup hides, so a test
 * has one screen at a time.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { Profile } from "../../core/wire.ts";
import { createOutage, createRefusal } from "../../dataLayer/requests/fixture.ts";
import type { Api } from "../../network/api.ts";
import { frames, makeAccount, makeDataLayer } from "../../ui/testKit.ts";
import { openScreen, type ShownScreen } from "../shared/screenTestKit.ts";
import { profileView } from "./profile.view.ts";

/**
 * The mock factory below is lifted above the imports, so the spy it returns has to be created by
 * vi.hoisted to exist by then.
 */
const { showToast } = vi.hoisted(() => ({ showToast: vi.fn() }));
vi.mock("../../core/page/toasts.ts", () => ({ showToast }));

let screen: ShownScreen | undefined;
beforeEach(() => {
  vi.spyOn(console, "warn").mockReturnValue();
  vi.spyOn(console, "error").mockReturnValue();
});
// Hiding comes first, while the elements of the screen are still in the document. The toast spy
// belongs to the module and outlives a test, so its calls are cleared by name.
afterEach(() => {
  screen?.hide();
  document.body.replaceChildren();
  vi.restoreAllMocks();
  vi.useRealTimers();
  showToast.mockClear();
});

/**
 * A null cursor says that no further page follows.
 */
const emptyFeed = async () => ({ feed: [], cursor: null });

/**
 * The given api functions are spread last and so win over the defaults. The parameter starts with
 * "did:", which lets the view use it as it is, without resolving a handle.
 */
async function openProfile(
  profile: Partial<Profile>,
  api: { [Name in keyof Api]?: unknown } = {},
  more: Omit<Parameters<typeof openScreen>[1], "api"> = {},
) {
  const requests = {
    getProfile: vi.fn(async () => makeAccount("ann", profile)),
    getAuthorFeed: vi.fn(emptyFeed),
    getConvoAvailability: vi.fn(async () => ({ canChat: true })),
    ...api,
  };
  screen = await openScreen(profileView, { ...more, api: requests, params: { handleOrDid: "did:plc:ann" } });
  return { ...screen, requests };
}
const text = () => screen?.root.textContent ?? "";

test("posts that could not be loaded are asked for again by the next visit, and only then", async () => {
  // The spy counts a call before its body runs, so the posts request among the first three fails,
  // and the fourth call succeeds.
  const getAuthorFeed = vi.fn(async (_did: string, { filter }: { filter: string }) => {
    if (filter === "posts_and_author_threads" && getAuthorFeed.mock.calls.length < 4)
      throw new TypeError("offline");
    return emptyFeed();
  });
  const { show, hide } = await openProfile({}, { getAuthorFeed });
  // Three calls are the active posts tab and the two hidden feeds that are loaded after it.
  await vi.waitFor(() => expect(getAuthorFeed).toHaveBeenCalledTimes(3));
  await frames(2);
  expect(text()).toContain("Error loading posts");
  hide();
  show("restore");
  await vi.waitFor(() => expect(text()).not.toContain("Error loading posts"));
  hide();
  show("restore");
  await frames(3);
  // The first return made the fourth call. The second one finds the feed stored and adds none.
  expect(getAuthorFeed).toHaveBeenCalledTimes(4);
});

test("a profile that could not be read again stays, and is asked for by the next visit", async () => {
  const getProfile = vi.fn(async () => makeAccount("ann", { displayName: "Ann" }));
  const dataLayer = makeDataLayer({ getProfile } as unknown as Partial<Api>);
  // This first read stores the profile, so the screen opens with something to keep when its own
  // read fails.
  await dataLayer.requests.loadDetailedProfile("did:plc:ann");
  getProfile.mockRejectedValueOnce(new TypeError("offline"));
  const { show, hide } = await openProfile({}, { getProfile }, { context: { dataLayer } });
  await vi.waitFor(() => expect(getProfile).toHaveBeenCalledTimes(2));
  await frames();
  expect(text()).toContain("Ann");
  hide();
  // The stored error makes loadMissingParts run the whole page load again, which is the third
  // call.
  show("restore");
  await vi.waitFor(() => expect(getProfile).toHaveBeenCalledTimes(3));
});

// All three are answers with status 400. The last matches no special case and gets the general
// text.
test.each([
  [{ error: "AccountTakedown" }, "Account has been suspended"],
  [{ error: "AccountDeactivated" }, "Account is deactivated"],
  [{ error: "InvalidRequest", message: "Profile not found" }, "Profile not found"],
])("an account that is gone says why: %o", async (body, expected) => {
  await openProfile(
    {},
    {
      getProfile: async () => {
        throw createRefusal(400, body);
      },
    },
  );
  await vi.waitFor(() => expect(text()).toContain(expected));
  expect(text()).toContain("Not Found");
});

test("a labeler opens with its labels", async () => {
  const labeler = { associated: { labeler: true } } as Partial<Profile>;
  const getLabeler = async () => ({ policies: { labelValues: [], labelValueDefinitions: [] } });
  await openProfile(labeler, { getLabeler });
  await expect.element(page.getByRole("tab", { name: "Labels" })).toHaveAttribute("aria-selected", "true");
  // Labelers have no media tab, so its absence shows that the tabs were chosen for a labeler.
  expect(page.getByRole("tab", { name: "Media" }).query()).toBeNull();
});

test("posts come back two seconds after a block ends", async () => {
  const getAuthorFeed = vi.fn(emptyFeed);
  const dataLayer = makeDataLayer({
    getProfile: async () => makeAccount("ann", { viewer: { blocking: "at://block" } }),
    getAuthorFeed,
    getConvoAvailability: async () => ({}),
  });
  // Stands in for the real unblocking: it puts a profile without a block in the store, which
  // redraws the page with its posts allowed.
  const handleBlock = async () =>
    dataLayer.dataStore.$detailedProfiles.set("did:plc:ann", makeAccount("ann"));
  const interactionHandlers = { profileInteractionHandler: { handleBlock } };
  await openProfile({}, {}, { context: { dataLayer, interactionHandlers } });
  await vi.waitFor(() => expect(text()).toContain("Posts hidden"));
  getAuthorFeed.mockClear();
  // Only setTimeout is faked, so animation frames and the other clocks go on. 1990 ms stays just
  // short of the two seconds, and 20 more make 2010.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  document.querySelector<HTMLButtonElement>(".profile-buttons .rounded-button")?.click();
  await vi.advanceTimersByTimeAsync(1990);
  expect(getAuthorFeed).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(20);
  expect(getAuthorFeed).toHaveBeenCalled();
});

test("a chat that only the profile knows of opens while no answer comes", async () => {
  const go = vi.fn(async () => {});
  const getConvoForMembers = () => Promise.reject(createOutage());
  // The conversation comes with the availability answer, so its id can be used though the request
  // for it fails.
  const getConvoAvailability = async () => ({ canChat: true, convo: { id: "known", members: [] } });
  const following = { viewer: { following: "at://follow" } };
  await openProfile(following, { getConvoForMembers, getConvoAvailability }, { router: { go } });
  await userEvent.click(page.getByRole("button", { name: "Go to chat" }));
  await vi.waitFor(() => expect(go).toHaveBeenCalledWith("/messages/known"));
});

test("a chat opens only for who still waits for it, and a refusal is told", async () => {
  const go = vi.fn(async () => {});
  // Keeps the resolver of the second request, so that the test can answer after the page is
  // hidden.
  let answer: (convo: object) => void = () => {};
  const getConvoForMembers = vi
    .fn()
    .mockImplementationOnce(() => Promise.reject(new TypeError("offline")))
    .mockImplementation(() => new Promise((resolve) => (answer = resolve)));
  const following = { viewer: { following: "at://follow" } };
  const { hide } = await openProfile(following, { getConvoForMembers }, { router: { go } });
  const chat = page.getByRole("button", { name: "Go to chat" });
  await expect.element(chat).toBeEnabled();
  await userEvent.click(chat);
  await vi.waitFor(() =>
    expect(showToast).toHaveBeenCalledWith(expect.stringContaining("network error"), { style: "error" }),
  );
  await userEvent.click(chat);
  await vi.waitFor(() => expect(getConvoForMembers).toHaveBeenCalledTimes(2));
  hide();
  answer({ id: "convo", members: [] });
  // Two frames give a late navigation the time to happen before its absence is checked.
  await frames(2);
  expect(go).not.toHaveBeenCalled();
});
