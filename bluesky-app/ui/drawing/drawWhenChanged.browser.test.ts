/*
 * Checks that `drawWhenChanged` lets go of its templates once the page has taken them, and that a
 * part removed from the page can still be drawn again from unchanged content.
 */
import { html, nothing, render } from "lit-html";
import { expect, test } from "vitest";
import { cdp } from "vitest/browser";
import { drawWhenChanged } from "./drawWhenChanged.ts";

/**
 * Asks the browser for a collection through its DevTools protocol, as page scripts have no
 * standard way to force one.
 */
const collectGarbage = () =>
  (cdp() as unknown as { send(method: string): Promise<void> }).send("HeapProfiler.collectGarbage");

test("no template outlives its drawing, and a part that comes back is there again", async () => {
  const [root, owner] = [document.createElement("div"), {}];
  const templates: WeakRef<object>[] = [];
  const draw = () => {
    const template = html`<p>A post</p>`;
    // Held weakly, so that the test's own list doesn't keep alive what it expects to vanish.
    templates.push(new WeakRef(template));
    return template;
  };
  const show = (isNear: boolean) => render(isNear ? drawWhenChanged(owner, ["same"], draw) : nothing, root);
  show(true);
  expect(root.textContent).toBe("A post");
  await expect
    .poll(async () => {
      // Repeated until the count is 0, because one collection may come while a template is still
      // held.
      await collectGarbage();
      return templates.filter((template) => template.deref()).length;
    })
    .toBe(0);
  show(false);
  // Owner and content are the same as before, yet the template is gone, so `draw` has to run once
  // more.
  show(true);
  expect(root.textContent).toBe("A post");
});
