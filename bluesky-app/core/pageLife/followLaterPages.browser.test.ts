import { expect, test, vi } from "vitest";
import { keepUnsent, keepUnsentFor } from "../utils.ts";
import { followLaterPages } from "./followLaterPages.ts";

const reloadPage = vi.hoisted(() => vi.fn());
vi.mock("./leavePage.ts", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  reloadPage,
}));

test("a page that Back brings again is loaded anew when what stood on it was sent meanwhile", () => {
  keepUnsentFor("did:ana", () => true);
  followLaterPages();
  const comeBackAfter = (change: () => void) => {
    window.dispatchEvent(new PageTransitionEvent("pagehide", { persisted: true }));
    change();
    window.dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
    return reloadPage.mock.calls.length;
  };
  expect(comeBackAfter(() => keepUnsent("message/1", "Written later, elsewhere"))).toBe(0);
  expect(comeBackAfter(() => {})).toBe(0);
  expect(comeBackAfter(() => keepUnsent("message/1", null))).toBe(1);
});
