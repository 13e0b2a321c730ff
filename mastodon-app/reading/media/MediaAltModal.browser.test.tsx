/*
 * Presses a description badge within a post, then draws the dialog from the request that the press
 * left in shared state. Each case checks whether the text goes to the stubbed translation server
 * unasked or the dialog only offers to translate it.
 */
import { act } from "preact/test-utils";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { stubServer, type TestRequest } from "../../core/api/testServer.ts";
import { clearPage, draw, find } from "../../core/kit/testPage.tsx";
import { states } from "../../core/state/states.ts";
import { settings } from "../../settings.ts";
import { AltBadge } from "./AltBadge.tsx";
import { MediaAltModal } from "./MediaAltModal.tsx";

let requests: TestRequest[];

beforeEach(() => {
  settings.MIRELO_PARLON_INSTANCES = "proxy.example";
  // Every request gets this same answer, so the tests look at whether one was made.
  requests = stubServer(() => ({ translatedContent: "The key", detectedSourceLanguage: "de" }));
});
afterEach(() => {
  clearPage();
  settings.MIRELO_PARLON_INSTANCES = undefined;
  states.settings.contentTranslation = true;
  states.showMediaAlt = false;
  vi.unstubAllGlobals();
});

it.each([
  ["is translated", "public", true, true],
  ["of a private mention isn't sent away", "direct", true, false],
  ["isn't sent away without translations", "public", false, false],
])("a short description %s", async (_what, visibility, contentTranslation, isSent) => {
  states.settings.contentTranslation = contentTranslation;
  // The class on this wrapper is what tells the badge that a mention is private.
  draw(
    <div class={`status visibility-${visibility}`}>
      <AltBadge alt={`Der Schlüssel ${visibility}`} lang="de" />
    </div>,
  );
  await act(async () => find(".alt-badge").click());
  const request = states.showMediaAlt;
  // Before a press the state holds false, so this also narrows the type for the spread below.
  if (typeof request !== "object") throw new Error("No description is asked for");
  await act(async () => draw(<MediaAltModal {...request} onClose={() => {}} />));
  if (isSent) await expect.poll(() => requests).toHaveLength(1);
  else expect(find(".status-translation-block").textContent).toContain("Translate from German");
});
