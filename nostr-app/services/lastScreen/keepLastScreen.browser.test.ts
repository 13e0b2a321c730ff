/*
 * Draws a small layout in a real browser, keeps it, and parses the stored markup again to see
 * which pictures survived.
 */
import { expect, onTestFinished, test } from "vitest";
import { generateAvatarPlaceholder } from "../util/avatarPlaceholder.ts";
import { keepLastScreen } from "./keepLastScreen.ts";
import { LAST_SCREEN_KEY } from "./showLastScreen.ts";

test("the next start shows the drawn avatars, and no broken picture for one that is too large to keep", () => {
  const avatar = generateAvatarPlaceholder("ab12".repeat(16));
  const layout = document.createElement("div");
  layout.className = "layout";
  // The second address is over the 5,000 characters that may be kept, the drawn avatar below them.
  for (const address of [avatar, `data:image/png;base64,${"A".repeat(10_000)}`]) {
    layout.append(Object.assign(new Image(), { src: address }));
  }
  document.body.append(layout);
  onTestFinished(() => {
    layout.remove();
    localStorage.removeItem(LAST_SCREEN_KEY);
  });
  keepLastScreen({ pubkey: "a", muteListId: undefined });
  const page = document.createElement("template");
  page.innerHTML = JSON.parse(localStorage.getItem(LAST_SCREEN_KEY) ?? "{}").markup;
  const pictures = [...page.content.querySelectorAll("img")];
  // `getAttribute` gives null for a missing `src`, where the property would give an empty string.
  expect(pictures.map((picture) => [picture.getAttribute("src"), picture.style.visibility])).toEqual([
    [avatar, ""],
    [null, "hidden"],
  ]);
});
