/*
 * Runs GroupChatLinkService in a browser page against a data layer made of stubbed operations, and
 * checks what the user reads and where the app goes. Most tests enter through handleAction, which
 * brings up the real join dialog; one calls the submit handler directly because only its messages
 * matter there. Toasts and the router are mocks, so their recorded calls are the evidence. Open
 * dialogs and recorded toasts would outlive a test, so the hook after each one clears them.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { getPermalinkOrigin } from "../../core/navigation.ts";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import type { JoinLinkPreview } from "../../core/wire.ts";
import { createRefusal } from "../../dataLayer/requests/fixture.ts";
import { makeDataLayer } from "../../ui/testKit.ts";
import { GroupChatLinkService } from "./groupChatLinkService.ts";

/**
 * Hoisted because vi.mock runs before the imports, and its factory needs this mock to exist by
 * then.
 */
const showToast = vi.hoisted(() => vi.fn());
vi.mock("../../core/page/toasts.ts", () => ({ showToast }));

const REQUEST_SENT = "Request sent — the group owner will review your request.";
const makePreview = (members: object = {}) =>
  ({
    $type: "chat.bsky.group.defs#joinLinkPreviewView",
    code: "abcdefg",
    name: "Bread",
    requireApproval: false,
    ...members,
  }) as unknown as JoinLinkPreview;

function setUp(operations: object = {}) {
  const go = vi.fn(async () => {});
  return { go, service: new GroupChatLinkService(makeDataLayer(operations), { go }) };
}
const button = (name: string) => page.getByRole("button", { name, exact: true });

beforeEach(() => {
  scrollLocks.setContainerProvider(() => document.body);
  vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(console, "warn").mockReturnValue();
});
afterEach(async () => {
  // A dialog left open would be found by the next test's button and dialog lookups, so the hook
  // also waits until the last one has left the page.
  for (const dialog of document.querySelectorAll("dialog")) dialog.close();
  await vi.waitFor(() => expect(document.querySelector("dialog")).toBeNull());
  vi.restoreAllMocks();
  showToast.mockClear();
});

// Each row holds the answer, the preview's requireApproval, the expected toast and the expected
// path. An empty answer falls back on requireApproval for its text: true reads as a request sent,
// false as joined. It names no convo, so there is no path to go to.
test.each([
  [{ status: "joined", convo: { id: "g", members: [] } }, false, "Joined group chat", "/messages/g"],
  // The owner has asked for approval since the invitation was drawn.
  [{ status: "pending" }, false, REQUEST_SENT, null],
  [{}, true, REQUEST_SENT, null],
  [{}, false, "Joined group chat", null],
])("says what came of joining: %o", async (answer, requireApproval, text, path) => {
  const requestJoinGroupChat = vi.fn(async () => answer);
  const { service, go } = setUp({ requestJoinGroupChat });
  service.handleAction(requireApproval ? "request" : "join", makePreview({ requireApproval }));
  // The second click of the pair must not send a second request, which the exact call count below
  // proves.
  await userEvent.dblClick(button(requireApproval ? "Send request" : "Join"));
  await vi.waitFor(() => expect(showToast).toHaveBeenCalledExactlyOnceWith(text, { style: "success" }));
  expect(requestJoinGroupChat).toHaveBeenCalledExactlyOnceWith("abcdefg");
  await vi.waitFor(() => expect(document.querySelector("dialog")).toBeNull());
  expect(go.mock.calls).toEqual(path ? [[path]] : []);
});

test.each([
  [createRefusal(400, { error: "MemberLimitReached" }), "The group is full."],
  [createRefusal(502), "Please try again."],
])("whoever isn't let in reads whether to try again: %s", async (error, advice) => {
  const { service } = setUp({ requestJoinGroupChat: () => Promise.reject(error) });
  const joining = service.handleJoinChatModalSubmit({ code: "abcdefg", requireApproval: false });
  await expect(joining).rejects.toBe(error);
  expect(showToast).toHaveBeenCalledWith(`Could not send join request. ${advice}`, { style: "error" });
});

test("after a failure the question stays for another try", async () => {
  // Fails once and then gives an empty answer, which reads as joined because the preview needs no
  // approval.
  const requestJoinGroupChat = vi.fn().mockRejectedValueOnce(new TypeError("offline")).mockResolvedValue({});
  const { service } = setUp({ requestJoinGroupChat });
  service.handleAction("join", makePreview());
  await userEvent.click(button("Join"));
  await vi.waitFor(() =>
    expect(showToast).toHaveBeenCalledWith(expect.stringMatching(/^Could not send/), { style: "error" }),
  );
  await userEvent.click(button("Join"));
  await vi.waitFor(() =>
    expect(showToast).toHaveBeenLastCalledWith("Joined group chat", { style: "success" }),
  );
});

test("visitors are sent to the network's own site", () => {
  const open = vi.spyOn(window, "open").mockReturnValue(null);
  const { service } = setUp({ isAuthenticated: false });
  // With a convoId a signed-in user would go to the chat inside the app; signed out, the public
  // link is opened instead.
  service.handleAction("open", makePreview({ convoId: "g" }));
  expect(open).toHaveBeenCalledWith(`${getPermalinkOrigin()}/chat/abcdefg`, "_blank", "noopener");
  expect(document.querySelector("dialog")).toBeNull();
});
