import { expect, it, onTestFinished, vi } from "vitest";
import { getCurrentAccountKey, keepPageAccount, setCurrentAccountID } from "../storage/accounts.ts";
import { createAccount } from "../storage/testStorage.ts";
import { leaveFormerAccount } from "./leaveFormerAccount.ts";

it("Back shows nobody the page of an account that the tab has left since", () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example"), createAccount("1", "b.example")]);
  setCurrentAccountID("1", "a.example");
  keepPageAccount();
  globalThis.__ACCOUNT__ = getCurrentAccountKey();
  onTestFinished(() => {
    globalThis.__ACCOUNT__ = undefined;
    document.body.hidden = false;
    sessionStorage.clear();
  });
  const reload = vi.fn();
  leaveFormerAccount(reload);
  const comeBack = () => dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
  comeBack();
  expect(reload).not.toHaveBeenCalled();

  setCurrentAccountID("1", "b.example");
  comeBack();
  expect(reload).toHaveBeenCalledTimes(1);
  // What is being written is kept.
  const ask = vi.fn();
  window.addEventListener("beforeunload", ask, { once: true });
  dispatchEvent(new Event("beforeunload"));
  expect(ask).not.toHaveBeenCalled();

  setCurrentAccountID("1", "a.example");
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example", { accessToken: undefined })]);
  comeBack();
  expect(reload).toHaveBeenCalledTimes(2);
});
