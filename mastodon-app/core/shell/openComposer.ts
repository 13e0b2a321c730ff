import { t } from "../i18n/t.ts";
import { showToastNotice } from "../kit/toasts/showToastNotice.ts";
import type { ComposeRequest } from "../state/sheetRequests.ts";
import { states } from "../state/states.ts";
import { attempt } from "../util/attempt.ts";
import { getClientAddress } from "../util/clientAddress.ts";
import { toPlain } from "../util/toPlain.ts";
import { noteHeldPost } from "./heldPost.ts";
import { preloadCompose } from "./LazyCompose.tsx";

const TOAST_MS = 5000;

/** Starts loading what an open composer will need. */
export function prepareComposeOpen(): void {
  preloadCompose();
}

/** Opens the composer in the page. While one is open, or waits minimised, it says so and leaves that one alone. */
export function showCompose(request: ComposeRequest | true = true): void {
  if (states.showCompose) {
    const text = states.composerState.minimized
      ? t("A draft post is currently minimized. Post or discard it before creating a new one.")
      : t("A post is currently open. Post or discard it before creating a new one.");
    showToastNotice({ text, duration: TOAST_MS });
    return;
  }
  prepareComposeOpen();
  states.showCompose = request;
}

/**
 * Gives another window what to compose, as objects of its own: dates of this one are none over there, and files are lost
 * when this one closes.
 */
export function handOver(request: ComposeRequest, receiver: Window): void {
  const copy: unknown = toPlain(request);
  receiver.__COMPOSE__ = receiver.structuredClone(copy as ComposeRequest);
}

/** Opens a window that composes only this post. Nothing comes back when the browser blocks it. */
export function openComposeWindow(request: ComposeRequest): Window | undefined {
  const address = getClientAddress("./compose/");
  // A language that only the address names counts there, too.
  const lang = new URLSearchParams(location.search).get("lang");
  if (lang) address.searchParams.set("lang", lang);
  const width = Math.min(screen.width, 600);
  const height = Math.min(screen.height, 450);
  const left = Math.max(0, (screen.width - 600) / 2);
  const top = Math.max(0, (screen.height - 450) / 2);
  const name = `compose${request.uid ?? Math.random()}`;
  const features = `width=${width},height=${height},left=${left},top=${top}`;
  const opened = attempt(() => window.open(address, name, features));
  if (!opened) {
    alert(t("Looks like your browser is blocking popups."));
    return undefined;
  }
  // The tab may have been given another account since this page was loaded.
  opened.__ACCOUNT__ = globalThis.__ACCOUNT__;
  handOver(request, opened);
  noteHeldPost(request, request.draftStatus?.uid, opened);
  return opened;
}
