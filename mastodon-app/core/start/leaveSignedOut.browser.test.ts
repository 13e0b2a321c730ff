import { expect, it, onTestFinished, vi } from "vitest";
import { getCurrentAccountKey, keepPageAccount } from "../storage/accounts.ts";
import { createAccount } from "../storage/testStorage.ts";
import { leaveSignedOut } from "./leaveSignedOut.ts";

it("Back shows nobody the posts of an account that has logged out since", () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  keepPageAccount();
  globalThis.__ACCOUNT__ = getCurrentAccountKey();
  onTestFinished(() => {
    globalThis.__ACCOUNT__ = undefined;
  });
  const reload = vi.fn();
  leaveSignedOut(reload);
  const comeBack = () => dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
  comeBack();
  expect(reload).not.toHaveBeenCalled();
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example", { accessToken: undefined })]);
  comeBack();
  expect(reload).toHaveBeenCalledTimes(1);
});
