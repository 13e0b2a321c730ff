/*
 * Opens the composer and the reactions sheet in a real browser and looks for parts that would lose
 * their height in Safari. The test doesn't need Safari: it reads the computed styles and reports
 * the class of each part with the risky combination.
 */
import "../styles/base.css";
import "../styles/bottom-sheet.css";
import "../styles/chat.css";
import "../styles/post-composer.css";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { scrollLocks } from "../core/page/scrollLocks.ts";
import { ReactionsDialog } from "./chat/reactions-dialog.ts";
import { openComposer } from "./composer/post-composer/testKit.ts";

// Defining a name twice throws, and an import may have defined it already.
if (!customElements.get("reactions-dialog")) customElements.define("reactions-dialog", ReactionsDialog);

function openReactions(): HTMLElement {
  // One reaction to message "1", the id that the dialog is given below, so the sheet has a row to
  // lay out.
  const reactions = [{ value: "👍", sender: { did: "did:plc:ana" }, createdAt: "" }];
  const dataLayer = {
    derived: {
      $convoMessages: { get: () => ({ messages: [{ id: "1", reactions }] }) },
      $convoProfiles: { get: () => [] },
    },
  };
  const dialog = Object.assign(new ReactionsDialog(), { dataLayer, convoId: "c", messageId: "1" });
  document.body.append(dialog);
  return dialog;
}

beforeEach(() => {
  scrollLocks.setContainerProvider(() => document.body);
  // The promise is returned so that the test starts only once the new size applies.
  return page.viewport(1280, 800);
});
afterEach(() => {
  for (const element of document.querySelectorAll("post-composer, reactions-dialog, dialog"))
    element.remove();
});

/**
 * Safari takes the height of a sheet that is as high as its content for a given one: a part whose basis is 0 % of it has no
 * height then.
 */
const listFlatParts = (sheet: Element) =>
  [...sheet.querySelectorAll("*")].flatMap((part) => {
    // A flex basis works along the parent's main axis, so it concerns the height only where the
    // parent is a column.
    const { display, flexDirection } = getComputedStyle(part.parentElement ?? part);
    const isInColumn = display === "flex" && flexDirection === "column";
    // The empty array vanishes in `flatMap`, which leaves the class names of the parts at fault.
    return isInColumn && getComputedStyle(part).flexBasis === "0%" ? part.className : [];
  });

test.each([
  { name: "composer", open: openComposer },
  { name: "reactions", open: openReactions },
])("no part of the $name is without a height in Safari", async ({ open }) => {
  open();
  const sheet = await vi.waitFor(() => {
    const found = document.querySelector("dialog[open]");
    if (!found) throw new Error("The sheet isn't open");
    return found;
  });
  // The style map keeps the keyword, where `getComputedStyle` would give pixels. With another
  // height the search below would prove nothing.
  expect(String(sheet.computedStyleMap().get("height"))).toBe("fit-content");
  expect(listFlatParts(sheet)).toEqual([]);
});
