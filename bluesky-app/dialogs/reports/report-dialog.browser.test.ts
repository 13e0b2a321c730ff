/*
 * Drives the report wizard in a browser through `ReportService`, with the clicks and keys of a
 * user. `setUp` puts labelers straight into the preferences and replaces the sending call with a
 * mock, so each test decides who is offered and how the sending ends. `choose` then walks through
 * the steps. All tests use one page, so the cleanup waits until no sheet is left.
 */
import "../../styles/base.css";
import "../../styles/buttons.css";
import "../../styles/bottom-sheet.css";
import "../../styles/form-dialog.css";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { BSKY_LABELER_DID } from "../../core/config.ts";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import type { LabelerView } from "../../core/wire.ts";
import { Preferences } from "../../dataLayer/preferences.ts";
import { createRefusal } from "../../dataLayer/requests/fixture.ts";
import { makeDataLayer } from "../../ui/testKit.ts";
import { ReportService } from "./reportService.ts";

/**
 * `vi.mock` is moved above the imports, so its factory can only use a variable that `vi.hoisted`
 * has created even earlier.
 */
const showToast = vi.hoisted(() => vi.fn());
vi.mock("../../core/page/toasts.ts", () => ({ showToast }));

const POST = {
  subjectType: "post",
  subject: { uri: "at://did:plc:a/app.bsky.feed.post/1", cid: "cid1" },
} as const;

/**
 * The cast lets a labeler consist of just what the tests need; `members` adds the rest, such as
 * `reasonTypes`.
 */
const makeLabeler = (did: string, displayName: string, members: Partial<LabelerView> = {}) =>
  ({ creator: { did, handle: "labeler.example", displayName }, ...members }) as LabelerView;
const network = makeLabeler(BSKY_LABELER_DID, "Network");
const other = makeLabeler("did:plc:other", "Quiet Corner");

/**
 * The network's labeler stands second by default, so that a test can see it being moved to the
 * front.
 */
function setUp({
  labelerDefs = [other, network],
  createModerationReport = vi.fn(async (_report: object): Promise<unknown> => ({})),
} = {}) {
  const dataLayer = makeDataLayer({ createModerationReport });
  const preferences = new Preferences([], labelerDefs);
  // The provider holds the preferences in a field and in a signal; both get the same object, so
  // readers of either see these labelers.
  dataLayer.preferencesProvider._preferences = preferences;
  dataLayer.preferencesProvider.$preferences.set(preferences);
  const service = new ReportService(dataLayer);
  // The spy still calls the real `requirePreferences` until a test makes it fail.
  return {
    service,
    createModerationReport,
    requirePreferences: vi.spyOn(dataLayer.preferencesProvider, "requirePreferences"),
  };
}
/**
 * A string has to match the whole name, a pattern only a part. Cards of categories and labelers
 * contain more than their title, so they are found by patterns such as /^Misleading/.
 */
const button = (name: string | RegExp) =>
  page.getByRole("button", typeof name === "string" ? { name, exact: true } : { name });
const dialogs = () => document.querySelectorAll("report-dialog");

beforeEach(async () => {
  // Set before each test, because one of them narrows the page to 360 pixels.
  await page.viewport(1280, 800);
  scrollLocks.setContainerProvider(() => document.body);
  vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(console, "warn").mockReturnValue();
});
afterEach(async () => {
  vi.restoreAllMocks();
  // Closes the native dialog directly, which skips the question about typed text.
  for (const dialog of document.querySelectorAll("dialog")) dialog.close();
  // One mock serves the whole file; without this the "exactly once" checks would also count calls
  // of earlier tests.
  showToast.mockClear();
  await vi.waitFor(() => expect(dialogs()).toHaveLength(0));
});

/**
 * Clicks one after the other, as a button of the next step exists only once the step before it is
 * done.
 */
async function choose(...names: (string | RegExp)[]) {
  for (const name of names) await userEvent.click(button(name));
}

test("a post is reported to the chosen labeler, the network's own standing first", async () => {
  const { service, createModerationReport } = setUp();
  const reported = service.openReportDialog(POST);
  await choose(/^Misleading/, "Spam");
  // Read before a labeler is chosen, because the list is drawn only while its step is open.
  const names = [...document.querySelectorAll(".report-labeler strong")].map((name) => name.textContent);
  expect(names).toEqual(["Network", "Quiet Corner"]);
  await choose(/Quiet Corner/);
  await choose("Submit report");
  await reported;
  // Nothing was typed, so the reason is an empty text. The `$type` is not part of `POST`; it is
  // added on the way to the request.
  expect(createModerationReport).toHaveBeenCalledExactlyOnceWith({
    reasonType: "tools.ozone.report.defs#reasonMisleadingSpam",
    labelerDid: other.creator.did,
    reason: "",
    subject: { $type: "com.atproto.repo.strongRef", ...POST.subject },
  });
  await vi.waitFor(() => expect(dialogs()).toHaveLength(0));
  expect(showToast).toHaveBeenCalledExactlyOnceWith("Report submitted");
});

test("what was typed stays after a refused report and through other choices, and can be sent again", async () => {
  // Only the first sending fails; the next one gets the default answer.
  const createModerationReport = vi
    .fn(async (): Promise<unknown> => ({}))
    .mockRejectedValueOnce(new Error("offline"));
  const { service } = setUp({ createModerationReport });
  const attempt = service.openReportDialog({ subjectType: "account", subject: { did: "did:plc:a" } });
  // Caught at once, since the rejection comes while the test is still clicking and would otherwise
  // count as unhandled.
  const failure = attempt.catch((error: unknown) => error);
  await choose(/^Harassment/, "Trolling", /^Network/);
  const details = page.getByLabelText("Additional details (optional)");
  await userEvent.fill(details, "Look at the bio");
  // "Look at the bio" has 4 + 1 + 2 + 1 + 3 + 1 + 3 = 15 characters.
  await expect.element(page.getByText("15/300")).toBeVisible();
  await choose("Submit report");
  // The promise ends with the first failure although the sheet stays open. The second sending is
  // therefore recognised by the sheet going away.
  expect(await failure).toEqual(new Error("offline"));
  await expect.element(page.getByText("Something went wrong. Please try again.")).toBeVisible();

  // Reopening the first step clears all three choices, so each is made again; only the text
  // remains.
  await choose("Change: Harassment or hate", /^Misleading/, "Scam", /Network/);
  await expect.element(details).toHaveValue("Look at the bio");
  await choose("Submit report");
  await vi.waitFor(() => expect(dialogs()).toHaveLength(0));
  expect(createModerationReport).toHaveBeenLastCalledWith(
    expect.objectContaining({
      reason: "Look at the bio",
      reasonType: "tools.ozone.report.defs#reasonMisleadingScam",
      subject: { $type: "com.atproto.admin.defs#repoRef", did: "did:plc:a" },
    }),
  );
});

test("whoever has chosen a service that takes no reports is told to choose another one", async () => {
  // A refusal with status 501 has to lead to the message about this service, not to the general
  // one.
  const { service } = setUp({ createModerationReport: vi.fn(() => Promise.reject(createRefusal(501))) });
  service.openReportDialog(POST).catch(() => {});
  await choose(/^Misleading/, "Spam", /Quiet Corner/, "Submit report");
  await expect.element(page.getByText(/doesn't take reports. Choose another one/)).toBeVisible();
});

test("what was typed when a phone ended the page is there again, until the report is sent", async () => {
  const details = page.getByLabelText("Additional details (optional)");
  const report = () => {
    // Each call sets up a new service and data layer, so text that returns cannot have been kept
    // in those.
    const sent = setUp().service.openReportDialog(POST);
    // The promise is wrapped in an object because `then` would wait for a bare one, and `sent`
    // does not settle while the wizard is still open.
    return choose(/^Misleading/, "Spam", /Network/).then(() => ({ sent }));
  };
  await report();
  await userEvent.fill(details, "Third time today");
  // An ended page closes nothing.
  document.querySelector("report-dialog")?.remove();
  const { sent } = await report();
  await expect.element(details).toHaveValue("Third time today");
  await choose("Submit report");
  await sent;
  await vi.waitFor(() => expect(dialogs()).toHaveLength(0));
  // A third wizard for the same post shows that sending has dropped the kept text.
  await report();
  await expect.element(details).toHaveValue("");
});

test("a name without a blank leaves everything in the sheet", async () => {
  await page.viewport(360, 740);
  // Gives 10 × 12 = 120 letters in a row, with no blank at which a line could break.
  const { service } = setUp({ labelerDefs: [makeLabeler("did:plc:long", "Moderation".repeat(12))] });
  void service.openReportDialog(POST).catch(() => {});
  await choose(/^Misleading/, "Spam", /^Moderation/);
  const steps = document.querySelector(".report-steps");
  // `scrollWidth` grows beyond `clientWidth` as soon as something sticks out sideways.
  expect(steps?.scrollWidth).toBe(steps?.clientWidth);
});

test("without the network's labeler nobody is offered what only it may receive", async () => {
  const { service } = setUp({ labelerDefs: [other] });
  void service.openReportDialog(POST);
  await choose(/^Child safety/, "Minor harassment or bullying");
  await expect
    .element(page.getByText("No moderation services are available for this type of report."))
    .toBeVisible();
});

test("a labeler that takes none of the reasons does not leave the button waiting", async () => {
  // With an empty `reasonTypes` the labeler can still be chosen, but the attempt must end in an
  // error before anything is sent.
  const { service, createModerationReport } = setUp({
    labelerDefs: [makeLabeler(BSKY_LABELER_DID, "Network", { reasonTypes: [] })],
  });
  void service.openReportDialog(POST);
  await choose(/^Child safety/, "Minor harassment or bullying", /Network/, "Submit report");
  await expect.element(button("Submit report")).toBeEnabled();
  await expect.element(page.getByText("Something went wrong. Please try again.")).toBeVisible();
  expect(createModerationReport).not.toHaveBeenCalled();
});

test("two quick taps open one wizard, and a failed start lets the next one open", async () => {
  const { service, requirePreferences } = setUp();
  // Fails the first call alone, so the same service can open a wizard afterwards.
  requirePreferences.mockRejectedValueOnce(new Error("offline"));
  await expect(service.openReportDialog(POST)).rejects.toThrow("offline");
  expect(showToast).toHaveBeenCalledExactlyOnceWith(expect.any(String), { style: "error" });
  const first = service.openReportDialog(POST);
  // Can be awaited while the wizard is open, as the second call does not wait for it. `first`
  // settles only after Escape has closed the sheet.
  await service.openReportDialog(POST);
  await vi.waitFor(() => expect(dialogs()).toHaveLength(1));
  await userEvent.keyboard("{Escape}");
  await first;
  expect(dialogs()).toHaveLength(0);
});

test("the keyboard alone leads through it, and marking text past the edge does not close it", async () => {
  const { service } = setUp();
  void service.openReportDialog(POST);
  await vi.waitFor(() =>
    expect(document.activeElement?.textContent).toBe("Why should this post be reviewed?"),
  );
  // The focus is on the step's title, so Tab reaches the first card and Enter chooses it; the
  // focus then moves to the next title.
  await userEvent.keyboard("{Tab}{Enter}");
  expect(document.activeElement?.textContent).toBe("Select a reason");
  // Two more pairs of keys choose a reason and a labeler, and the last Tab leads from the title
  // into the text field.
  await userEvent.keyboard("{Tab}{Enter}{Tab}{Enter}{Tab}text");
  const details = page.getByLabelText("Additional details (optional)");
  await expect.element(details).toHaveValue("text");

  const dialog = document.querySelector("dialog")!;
  // Imitates marking text with a pointer that is let go outside the sheet: the press starts in the
  // field, yet the click has the dialog as its target.
  details.element().dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  dialog.dispatchEvent(new MouseEvent("click", { bubbles: true }));
  await expect.element(details).toBeVisible();
  expect(dialog.dataset.closing).toBeUndefined();
  // The same click without a press inside before it does count, and brings up the question because
  // text was typed.
  dialog.dispatchEvent(new MouseEvent("click", { bubbles: true }));
  // What was typed goes only when the user says so, and holds the page.
  await choose("Cancel");
  await expect.element(details).toHaveValue("text");
  // `dispatchEvent` returns false once a listener has called `preventDefault`, which is how a page
  // asks not to be left.
  expect(window.dispatchEvent(new Event("beforeunload", { cancelable: true }))).toBe(false);
  await choose("Close", "Discard");
  await vi.waitFor(() => expect(dialogs()).toHaveLength(0));
  expect(window.dispatchEvent(new Event("beforeunload", { cancelable: true }))).toBe(true);
});
