/*
 * Runs the ready-made modals in a real browser, from the plain alert to the welcome card. Most
 * tests open one, press a button or Escape and then compare what the promise resolves to. Actions
 * are promises that the test settles by hand, so it can look at the modal while one is still
 * running.
 */
import "../../styles/bottom-sheet.css";
import "../../styles/menus-modals.css";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import { ExternalLinkWarningModal } from "../../plugins/drawing/externalLinkWarningModal.ts";
import { alertModal } from "./alertModal.ts";
import { choiceModal } from "./choiceModal.ts";
import { confirmModal } from "./confirmModal.ts";
import { SignInModal } from "./signInModal.ts";
import { WelcomeModal } from "./welcomeModal.ts";

beforeEach(async () => {
  await page.viewport(1280, 800);
  scrollLocks.setContainerProvider(() => document.body);
});
// Closes what a test left open, such as the very long question, whose answer nobody awaits.
afterEach(() => {
  vi.restoreAllMocks();
  for (const dialog of document.querySelectorAll("dialog")) dialog.close();
});

const button = (name: string) => page.getByRole("button", { name });
/**
 * Gives the order in the document, which for stacked buttons is not the order on the screen.
 */
const labels = () => [...document.querySelectorAll("dialog button")].map((one) => one.textContent?.trim());

/** An action that ends when the test says so. */
function controlled() {
  // Every run returns this same promise, so one call settles them all.
  const { promise, resolve, reject } = Promise.withResolvers<void>();
  return { run: vi.fn(() => promise), resolve, reject };
}

test("an alert has one button", async () => {
  alertModal("Your session has ended");
  expect(labels()).toEqual(["OK"]);
  await userEvent.click(button("OK"));
  // The alert returns no promise, so its end shows only in the document.
  await vi.waitFor(() => expect(document.querySelector("dialog")).toBeNull());
});

describe("confirmModal", () => {
  test("the confirming button stands above Cancel, and Escape means no", async () => {
    const answer = confirmModal("Leave the list?");
    const top = (name: string) => button(name).element().getBoundingClientRect().top;
    // Cancel comes first in the document, yet has to stand lower on the screen; only measured
    // positions can show that.
    expect(top("Confirm")).toBeLessThan(top("Cancel"));
    await userEvent.keyboard("{Escape}");
    // Escape dismisses without a value, and as no action ever ran, the answer falls to false.
    await expect(answer).resolves.toBe(false);
  });

  test("nothing closes it while its action runs", async () => {
    const action = controlled();
    const answer = confirmModal("Delete?", {
      confirmButtonText: "Delete",
      confirmButtonStyle: "danger",
      pendingText: "Deleting…",
      onConfirm: action.run,
    });
    await userEvent.click(button("Delete"));
    expect(labels()).toEqual(["Cancel", "Deleting…"]);
    expect(document.querySelectorAll("dialog button:disabled")).toHaveLength(2);
    expect(document.querySelector(".danger-button.is-pending .spinner")).not.toBeNull();
    // Escape and backdrop are both tried, since each has its own listener, though both ask
    // `canDismiss`.
    await userEvent.keyboard("{Escape}");
    document.querySelector("dialog")?.click();
    expect(document.querySelector("dialog")?.open).toBe(true);
    action.resolve();
    await expect(answer).resolves.toBe(true);
  });

  test("after a failure the user can try again", async () => {
    // The first run rejects, which frees the button again; the second press starts a new run, and
    // its success closes the modal.
    const onConfirm = vi.fn().mockRejectedValueOnce(new Error("offline")).mockResolvedValue(undefined);
    const answer = confirmModal("Delete?", { onConfirm });
    await userEvent.click(button("Confirm"));
    await userEvent.click(button("Confirm"));
    await expect(answer).resolves.toBe(true);
    expect(onConfirm).toHaveBeenCalledTimes(2);
  });
});

describe("choiceModal", () => {
  const choices = [
    { value: "draft", label: "Save draft" },
    { value: "discard", label: "Discard", style: "danger" as const },
    { value: "stay", label: "Keep writing", style: "cancel" as const },
  ];

  test("resolves to the choice, or to null without one", async () => {
    const chosen = choiceModal("Save your post?", { choices });
    expect(labels()).toEqual(["Save draft", "Discard", "Keep writing"]);
    await userEvent.click(button("Discard"));
    await expect(chosen).resolves.toBe("discard");
    const none = choiceModal("Save your post?", { choices });
    await userEvent.keyboard("{Escape}");
    // The modal itself ends with undefined here; the function turns that into null.
    await expect(none).resolves.toBeNull();
  });

  test("a failed choice leaves all of them open again", async () => {
    const action = controlled();
    const chosen = choiceModal("Save your post?", { choices, onChoose: action.run });
    await userEvent.click(button("Save draft"));
    expect(document.querySelectorAll("dialog button:disabled")).toHaveLength(3);
    action.reject(new Error("disk full"));
    await vi.waitFor(() => expect(document.querySelectorAll("dialog button:disabled")).toHaveLength(0));
    await userEvent.keyboard("{Escape}");
    // "Save draft" is still the remembered choice at this point, but its action failed, so it
    // doesn't count as an answer.
    await expect(chosen).resolves.toBeNull();
  });
});

describe("ExternalLinkWarningModal", () => {
  const href = "https://harbour.example/cranes?view=wide#top";

  test("shows where the link leads and goes there only when told to", async () => {
    // Keeps a real tab from opening while recording the call.
    const open = vi.spyOn(window, "open").mockReturnValue(null);
    const visited = ExternalLinkWarningModal.open({ href });
    const link = document.querySelector("dialog a");
    // The text leaves out the scheme but keeps path, query and fragment.
    expect(link?.textContent).toBe("harbour.example/cranes?view=wide#top");
    expect(link?.getAttribute("rel")).toBe("noopener noreferrer");
    await userEvent.click(button("Visit site"));
    await expect(visited).resolves.toBe(true);
    expect(open).toHaveBeenCalledWith(href, "_blank", "noopener,noreferrer");
  });

  test.each(["/profile/a.example", "javascript:alert(1)"])("refuses %s", async (address) => {
    // The refusal comes as a rejection and before any dialog is in the document.
    await expect(ExternalLinkWarningModal.open({ href: address })).rejects.toThrow();
    expect(document.querySelector("dialog")).toBeNull();
  });
});

describe("invitations to sign in", () => {
  const addressNow = location.href;
  // The tests change the address of the very page they run in, so it is put back each time.
  afterEach(() => history.replaceState(null, "", addressNow));

  // The page to return to is encoded into the link; from "/" there is none to add.
  test.each([
    ["/notifications", "/login?returnTo=%2Fnotifications"],
    ["/", "/login"],
  ])("from %s the link leads to %s, and following it closes them", async (path, login) => {
    history.replaceState(null, "", path);
    for (const Invitation of [SignInModal, WelcomeModal]) {
      const closed = Invitation.open();
      const link = document.querySelector<HTMLAnchorElement>("dialog a.primary-button");
      expect(link?.getAttribute("href")).toBe(login);
      // The client's own link handling keeps the page.
      document.addEventListener("click", (event) => event.preventDefault(), { once: true });
      // The press reaches the link's own handler first, which dismisses, and then bubbles to the
      // document, where the navigation is stopped.
      link?.click();
      await closed;
    }
  });

  test("the way in has the focus of the welcome card, which no swipe moves", async () => {
    await page.viewport(390, 800);
    const closed = WelcomeModal.open();
    expect(document.activeElement?.textContent?.trim()).toBe("Sign in");
    const dialog = document.querySelector("dialog");
    // With no dialog the zeros make the checks below fail instead of throwing here.
    const { left, top } = dialog?.getBoundingClientRect() ?? { left: 0, top: 0 };
    // On a window 390 wide, 19.5 at the left means a centred card of 351, not a sheet from edge to
    // edge.
    expect(left).toBeCloseTo(19.5);
    expect(top).toBeGreaterThan(200);
    await userEvent.click(button("Explore"));
    await closed;
  });
});

test("on a phone a message longer than the screen scrolls under the finger, with its buttons in reach", async () => {
  await page.viewport(390, 600);
  // About 6300 characters, far more than a screen of 390 by 600 can show.
  void confirmModal("A very long message. ".repeat(300));
  const message = document.querySelector<HTMLElement>(".modal-dialog-message");
  if (!message) throw new Error("No message");
  await vi.waitFor(() =>
    expect(button("Cancel").element().getBoundingClientRect().bottom).toBeLessThanOrEqual(600),
  );
  const touch = (type: string, clientY: number) => {
    const touches = [new Touch({ identifier: 1, target: message, clientX: 50, clientY })];
    // It must be cancelable, or `defaultPrevented` would be false whatever the drag code did.
    const event = new TouchEvent(type, { touches, bubbles: true, cancelable: true });
    message.dispatchEvent(event);
    return event;
  };
  touch("touchstart", 300);
  // The finger moves up by 100. A prevented move would mean that the sheet had claimed the gesture
  // and the message could not scroll.
  expect(touch("touchmove", 200).defaultPrevented).toBe(false);
});

test("a server that stands still locks nobody in, and its answer counts when it comes", async () => {
  const now = vi.spyOn(performance, "now");
  const [done, failed] = [controlled(), controlled()];
  const answers: Promise<boolean>[] = [];
  for (const action of [done, failed]) {
    answers.push(confirmModal("Delete?", { onConfirm: action.run }));
    await userEvent.click(button("Confirm"));
    await userEvent.keyboard("{Escape}");
    // The action has only just begun, so the hold of 5000 ms still refuses Escape.
    expect(document.querySelector("dialog")?.open).toBe(true);
    // 6000 ms on, the hold is over and the next Escape may close the modal, although the action is
    // still running.
    const later = performance.now() + 6000;
    now.mockReturnValue(later);
    await userEvent.keyboard("{Escape}");
    await vi.waitFor(() => expect(document.querySelector("dialog")).toBeNull());
    // Gives the real clock back, from which the next round measures anew.
    now.mockReset();
  }
  // Both modals are long gone; their answers have waited for the actions and now take over how
  // each ended.
  done.resolve();
  failed.reject(new Error("refused"));
  await expect(Promise.all(answers)).resolves.toEqual([true, false]);
});
