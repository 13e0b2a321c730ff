import { expect, onTestFinished, test, vi } from "vitest";
import { StorageKey } from "../../services/constants/storageKeys.ts";
import { ENCRYPTED_SECRETS_KEY } from "../../services/settings/encryptedSecrets.ts";
import { tabStore } from "../../services/settings/tabStore.ts";
import { leaveFormerAccount } from "./leaveFormerAccount.ts";
import { resumePictures } from "./resumePictures.ts";
import { resumePlace } from "./resumePlace.ts";

const leave = () => window.dispatchEvent(new PageTransitionEvent("pagehide", { persisted: true }));
const comeBack = () => window.dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));

test("Back shows nobody the page of whoever has logged out, or changed the account, since", () => {
  const logIn = (pubkey: string) => tabStore.write(StorageKey.CURRENT_ACCOUNT, JSON.stringify({ pubkey }));
  onTestFinished(() => {
    document.body.hidden = false;
    tabStore.remove(StorageKey.CURRENT_ACCOUNT);
    localStorage.removeItem(ENCRYPTED_SECRETS_KEY);
  });
  const reload = vi.fn<() => void>();
  leaveFormerAccount(reload);
  logIn("juno");
  leave();
  comeBack();
  expect([reload.mock.calls.length, document.body.hidden]).toEqual([0, false]);
  leave();
  logIn("milo");
  comeBack();
  expect([reload.mock.calls.length, document.body.hidden]).toEqual([1, true]);
  leave();
  tabStore.remove(StorageKey.CURRENT_ACCOUNT);
  comeBack();
  expect(reload).toHaveBeenCalledTimes(2);
  leave();
  // The wallet is no longer connected.
  localStorage.setItem(ENCRYPTED_SECRETS_KEY, "other secrets");
  comeBack();
  expect(reload).toHaveBeenCalledTimes(3);
});

test("Back leads to where somebody has read, though Safari begins at the top", () => {
  document.body.style.height = "5000px";
  onTestFinished(() => document.body.removeAttribute("style"));
  resumePlace();
  window.scrollTo(0, 1234);
  leave();
  window.scrollTo(0, 0);
  comeBack();
  expect(window.scrollY).toBe(1234);
});

test("pictures that Safari has broken off as the page was left come after Back, and only those", async () => {
  resumePictures();
  const loads: HTMLImageElement[] = [];
  const [brokenOff, whole] = [new Image(), new Image()];
  for (const image of [brokenOff, whole]) {
    const loaded = new Promise((done) => image.addEventListener("load", done, { once: true }));
    image.src = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"/>')}`;
    await loaded;
    image.onload = () => loads.push(image);
    document.body.append(image);
    onTestFinished(() => image.remove());
  }
  Object.defineProperty(brokenOff, "naturalWidth", { value: 0 });
  comeBack();
  await expect.poll(() => loads).toEqual([brokenOff]);
});
