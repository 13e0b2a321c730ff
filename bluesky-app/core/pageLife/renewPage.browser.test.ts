import { expect, test, vi } from "vitest";
import { keepUnsent, keepUnsentFor } from "../utils.ts";
import { renewWhenOutdated } from "./renewPage.ts";

const reloadPage = vi.hoisted(() => vi.fn());
vi.mock("./leavePage.ts", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  reloadPage,
}));

test("a page that was drawn before anybody asked for it, or that Back brings again, is loaded anew when it tells no longer what is true", () => {
  let isForThisTab = true;
  keepUnsentFor("did:ana", () => true);
  keepUnsent("message/1", "Half a thought");
  renewWhenOutdated(() => isForThisTab);
  const show = () => document.dispatchEvent(new Event("prerenderingchange"));
  show();
  expect(reloadPage).not.toHaveBeenCalled();
  keepUnsent("message/1", null);
  show();
  expect(reloadPage).toHaveBeenCalledOnce();
  reloadPage.mockClear();

  const comeBackAfter = (change: () => void) => {
    window.dispatchEvent(new PageTransitionEvent("pagehide", { persisted: true }));
    change();
    window.dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
    return reloadPage.mock.calls.length;
  };
  expect(comeBackAfter(() => keepUnsent("message/1", "Written later, elsewhere"))).toBe(0);
  expect(comeBackAfter(() => {})).toBe(0);
  expect(comeBackAfter(() => keepUnsent("message/1", null))).toBe(1);
  expect(document.body.hidden).toBe(false);
  // Not even while the next page loads is it seen by whoever has signed out, or changed the account.
  const change = () => {
    isForThisTab = false;
  };
  expect(comeBackAfter(change)).toBe(2);
  expect(document.body.hidden).toBe(true);
  document.body.hidden = false;
});
