/*
 * Draws element trees, as a plugin would send them, into a real page and compares the resulting
 * nodes, events and warnings. Most tests draw several trees with one root, because what a later
 * tree does to nodes already in use matters as much as the first drawing. The event handler and
 * the place in the page are shared, so both are emptied after each test, and console warnings are
 * caught to be read.
 */
import "../../styles/buttons.css";
import "../../styles/plugin-bar.css";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { PluginRenderer } from "./pluginRenderer.ts";
import { PluginStylesLoader } from "./pluginStylesLoader.ts";

/**
 * Strings among the children become text nodes. `members` comes last, so a test can replace any
 * default, even `children`.
 */
const el = (tag: string, members: Record<string, unknown> = {}, ...children: unknown[]) => ({
  type: "element",
  tag,
  attrs: {},
  events: {},
  children: children.map((child) => (typeof child === "string" ? text(child) : child)),
  ...members,
});
const text = (value: unknown) => ({ type: "text", value });

const handleNodeEvent = vi.fn();
const place = document.createElement("div");
const warnings = () => vi.mocked(console.warn).mock.calls.map(([line]) => line);

beforeEach(() => {
  document.body.append(place);
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // Vitest calls a function returned from `beforeEach` after the test, which gives the console its
  // own `warn` back.
  return () => vi.restoreAllMocks();
});
afterEach(() => {
  handleNodeEvent.mockClear();
  place.replaceChildren();
  for (const dialog of document.querySelectorAll("dialog")) dialog.close();
});

/** Draws into the page; each call draws the next tree of the same root. */
function createDrawing() {
  const root = new PluginRenderer({ handleNodeEvent }, "p").createRoot();
  return (tree: unknown) => {
    const node = root.render(tree);
    // Putting a node in again that is already there would take the focus from a field inside it,
    // so this happens only when the root gives back another node.
    if (node.parentNode !== place) place.replaceChildren(node);
    return place.innerHTML;
  };
}

// The third member is the exact markup expected. A refused element turns into a `span`, or a `g`
// inside a drawing, and keeps its permitted children; refused attributes and styles are left out
// while their neighbours stay.
test.each<[name: string, tree: unknown, drawn: string]>([
  ["a text", text("a <b>"), "a &lt;b&gt;"],
  ["nothing", null, "<span></span>"],
  ["capital letters", el("DIV", {}, "x"), "<div>x</div>"],
  ["a script", el("script", { attrs: { src: "https://evil.example" } }, "alert(1)"), "<span>alert(1)</span>"],
  ["a frame", el("iframe", { attrs: { srcdoc: "<b>" } }), "<span></span>"],
  ["the older form", { tag: "p", text: 0, children: [text("b")] }, "<p>0b</p>"],
  ["a slot of the client", el("plugin-slot"), "<span></span>"],
  [
    "attributes that act",
    el("p", { attrs: { onclick: "x()", style: "color:red", tabindex: 1, "data-n": 1, hidden: "" } }),
    '<p data-n="1"></p>',
  ],
  ["names that the document refuses", el("p", { attrs: { "data-a b": 1 } }, el("b")), "<p><b></b></p>"],
  [
    "drawings",
    el(
      "svg",
      { attrs: { viewBox: "0 0 1 1", viewbox: "x", onload: "x", fill: "url(#g)", "data-a b": 1 } },
      el("DIV"),
      el("use"),
    ),
    '<svg viewBox="0 0 1 1"><g></g><g></g></svg>',
  ],
  ["a value in a list", el("svg", { attrs: { fill: ["url(https://evil.example)"] } }), "<svg></svg>"],
  [
    "styles",
    el("p", {
      styles: {
        color: "red !important",
        background: "url(https://evil.example)",
        cssText: "position:fixed",
        top: "\\31 px",
        width: `calc(1px + ${"0px + ".repeat(20)}0px)`,
        opacity: 1,
      },
    }),
    '<p style="color: red !important; opacity: 1;"></p>',
  ],
])("draws %s harmlessly", (_name, tree, drawn) => {
  expect(createDrawing()(tree)).toBe(drawn);
});

// Only the absolute https address gets through. The list holds a good address and would read the
// same as a string, yet it is refused for not being one.
test.each([
  ["https://a.example/x", "https://a.example/x"],
  ["http://a.example", null],
  ["/settings", null],
  ["javascript:alert(1)", null],
  [["https://a.example"], null],
])("a link to %j gets the address %j", (href, expected) => {
  const draw = createDrawing();
  draw(el("a", { attrs: { href } }));
  const link = place.querySelector("a");
  expect(link?.getAttribute("href")).toBe(expected);
  expect(link).toMatchObject({ target: "_blank", rel: "noopener noreferrer" });
  // A later address that is refused takes the old one away.
  draw(el("a", { attrs: { href: "data:x" } }));
  expect(link?.hasAttribute("href")).toBe(false);
});

test("trees that are too large are cut, and said to be so in one line", () => {
  // The `b` elements stand at depths 0 to 64 and the `i` at 65, the first depth that is cut.
  let chain: unknown = el("i");
  for (let depth = 0; depth < 65; depth++) chain = el("b", {}, chain);
  const draw = createDrawing();
  draw(chain);
  expect(place.querySelectorAll("b")).toHaveLength(65);
  expect(place.querySelector("i")).toBeNull();

  // This asks for 1 `div`, 6 lists and 6006 items. Each list may keep 1000 of its 1001 items,
  // which still leaves 6007 elements, so the limit of 5000 for the whole tree cuts as well.
  const rows = Array.from({ length: 6 }, () => el("ul", {}, ...Array.from({ length: 1001 }, () => el("li"))));
  draw(el("div", {}, ...rows));
  expect(place.querySelectorAll("div, ul, li")).toHaveLength(5000);
  expect(place.querySelector("ul")?.children).toHaveLength(1000);

  const long = "x".repeat(16 * 1024);
  // A text that doesn't fit is left out whole, not shortened. The first is one character over
  // 16384 and goes. Fifteen full ones and one of 16383 make 262143, one short of the total. "yy"
  // no longer fits, but "z" does, hence the ending "xz".
  draw(el("div", {}, `${long}x`, ...Array.from({ length: 15 }, () => long), long.slice(1), "yy", "z"));
  expect(place.textContent).toHaveLength(256 * 1024);
  expect(place.textContent?.endsWith("xz")).toBe(true);
  // Three drawings give three lines, however many nodes each one lost.
  expect(warnings()).toEqual([
    '[plugins] "p" had 1 issue(s) during render: tree exceeds max depth',
    expect.stringMatching(
      /^\[plugins\] "p" had \d+ issue\(s\) during render: .*max children; extras ignored ×\d, .*node count/,
    ),
    '[plugins] "p" had 2 issue(s) during render: text node exceeds max length, total text budget exceeded',
  ]);
});

test("a tree full of refused things does not fill the console", () => {
  createDrawing()(el("div", {}, ...Array.from({ length: 900 }, () => el("script"))));
  expect(warnings().length).toBeLessThan(30);
});

test("a new tree goes into the old nodes, and what is being typed stays", async () => {
  const draw = createDrawing();
  // The value goes into the class, the paragraph and the field, so one call changes all three;
  // `tag` swaps the element before the field.
  const form = (value: string, tag = "p") =>
    el(
      "div",
      { attrs: { class: value } },
      el(tag, { styles: { color: "red" } }, value),
      el("input", { attrs: { value } }),
    );
  draw(form("a"));
  const input = place.querySelector("input");
  const paragraph = place.querySelector("p");
  await userEvent.fill(page.getByRole("textbox"), "typed");
  draw(form("new"));
  expect(place.querySelector("p")).toBe(paragraph);
  expect(paragraph?.textContent).toBe("new");
  // The new tree gives the field the value "new", but neither the typed words nor the attribute
  // from the first drawing give way to it.
  expect(input?.value).toBe("typed");
  expect(input?.getAttribute("value")).toBe("a");
  draw(form("new", "h2"));
  // The paragraph is replaced by a heading just before the field. Had the field been taken out and
  // put back, it would have lost the focus.
  expect(document.activeElement).toBe(input);
  expect(place.firstElementChild?.firstElementChild?.localName).toBe("h2");
});

test("names that were refused take nothing with them when they go", () => {
  const draw = createDrawing();
  draw(el("a", { attrs: { target: "_self", style: "x", title: "t" }, styles: { color: "red" } }));
  // The first tree's `target` and `style` were refused, so their absence now must not remove the
  // link's own target or the colour set through `styles`. The `title` was accepted and does go.
  expect(draw(el("a", { styles: { color: "red" } }))).toBe(
    '<a target="_blank" rel="noopener noreferrer" style="color: red;"></a>',
  );
});

test("the user's doings reach the plugin, and no more of them than it needs", async () => {
  const draw = createDrawing();
  const button = (events: Record<string, unknown>) =>
    el("div", { events: { click: 7 } }, el("button", { events }, "Go"));
  // Handler 0 is a real id and must not be taken for a missing one. The click reaches the button
  // first and then the `div` around it, so 0 is told before 7, while the handler for keys hears
  // nothing.
  draw(button({ click: 0, keydown: 1 }));
  const click = () => userEvent.click(page.getByRole("button", { name: "Go" }));
  await click();
  const event = { type: "click", target: { value: "" } };
  expect(handleNodeEvent.mock.calls).toEqual([
    ["p", 0, event],
    ["p", 7, event],
  ]);
  handleNodeEvent.mockClear();
  draw(button({}));
  // A handler that is left out and one that is null both count as gone, so only the outer one is
  // told.
  draw(button({ click: null }));
  await click();
  expect(handleNodeEvent.mock.calls).toEqual([["p", 7, event]]);
  handleNodeEvent.mockClear();
  draw(button({ click: 3 }));
  await click();
  // After being dropped and named again, the button's handler is called once, not once for each
  // drawing.
  expect(handleNodeEvent.mock.calls.map(([, handlerId]) => handlerId)).toEqual([3, 7]);
});

test("a plugin doesn't hear what is typed into another one's field among the posts or people that it shows", () => {
  const events = { input: 7 };
  const tree = el("div", { events }, el("input"), el("plugin-profiles-list", { events }));
  // Outside the page, where the list asks for nobody.
  const drawn = document.createElement("div");
  drawn.append(new PluginRenderer({ handleNodeEvent }, "p").createRoot().render(tree));
  // This field is put into the list from outside the tree, as the client's own code might do with
  // something that another plugin drew.
  drawn.querySelector("plugin-profiles-list")?.append(document.createElement("input"));
  for (const field of drawn.querySelectorAll("input")) {
    field.value = "secret";
    field.dispatchEvent(new InputEvent("input", { bubbles: true }));
  }
  const heard = handleNodeEvent.mock.calls.map(([, , { target }]) => target.value);
  // The plugin's own field gives its value to the outer handler. The foreign one is heard twice,
  // by the list's handler and by the outer one, and neither gets a value.
  expect(heard).toEqual(["secret", undefined, undefined]);
});

test("a switch follows the user before the plugin hears of it", async () => {
  createDrawing()(el("toggle-switch", { attrs: { checked: "" }, events: { change: 2 } }));
  await userEvent.click(page.getByRole("switch"));
  // The switch starts checked, so the click turns it off, and the plugin is told the new state,
  // not the one it had drawn.
  expect(handleNodeEvent).toHaveBeenCalledExactlyOnceWith("p", 2, {
    type: "change",
    target: { checked: false },
  });
  expect(place.querySelector("toggle-switch")?.hasAttribute("checked")).toBe(false);
});

test("the controls of a row of settings have its name, also when they come or change later", async () => {
  const row = (name: string, control: unknown) =>
    el(
      "div",
      { attrs: { class: "setting-item" } },
      el("h2", { attrs: { class: "setting-item-name" } }, name),
      el("div", { attrs: { class: "setting-item-control" } }, control),
    );
  const draw = createDrawing();
  const named = el("input", { attrs: { "aria-label": "Its own" } });
  draw(el("div", {}, row("Colours", el("toggle-switch")), row("Text", el("input")), row("Other", named)));
  await expect.element(page.getByRole("switch", { name: "Colours" })).toBeVisible();
  await expect.element(page.getByRole("textbox", { name: "Text" })).toBeVisible();
  await expect.element(page.getByRole("textbox", { name: "Its own" })).toBeVisible();

  // The first switch stays while its heading changes, and the second row gets a switch in place of
  // its text field. Both have to end up with the current heading as their name.
  draw(el("div", {}, row("Farben", el("toggle-switch")), row("New", el("toggle-switch"))));
  await expect.element(page.getByRole("switch", { name: "Farben" })).toBeVisible();
  await expect.element(page.getByRole("switch", { name: "New" })).toBeVisible();
});

test("a link out of the client asks first", async () => {
  createDrawing()(el("a", { attrs: { href: "https://a.example/page" }, events: { click: 1 } }, "Read"));
  await userEvent.click(page.getByRole("link", { name: "Read" }));
  await expect.element(page.getByRole("dialog", { name: "Leave this app?" })).toBeVisible();
  // The question doesn't swallow the click: the plugin's own handler on the link is still told,
  // once.
  expect(handleNodeEvent).toHaveBeenCalledOnce();
});

test("whoever types into a plugin's field sees whose it is, whatever its styles do", async () => {
  const styles = new PluginStylesLoader();
  // The styles try to hide the label itself, and they fix the fields to the window's lower edge
  // with invisible text, where a label could easily fall outside the window.
  styles.mount(
    "p",
    `.plugin-field-owner, .plugin-field-owner * { display: none !important; opacity: 0 !important; inset: -99px !important }
    input { position: fixed; inset: auto 0 0; color: transparent }`,
  );
  createDrawing()(el("div", {}, "Sign in again", el("input"), el("input", { attrs: { type: "checkbox" } })));
  const [field, box] = place.querySelectorAll("input");
  const label = page.getByText("Plugin: p");
  field?.focus();
  await expect.element(label).toBeVisible();
  await expect.element(label).toBeInViewport({ ratio: 1 });
  await expect.element(page.getByText("p", { exact: true })).toBeVisible();
  // A repeated focus event, with no blur before it, must not add a second label.
  field?.dispatchEvent(new FocusEvent("focus"));
  expect(label.elements()).toHaveLength(1);
  box?.focus();
  await vi.waitFor(() => expect(label.query()).toBeNull());
  // The checkbox has the focus but takes no text, so it has no label. Changing its type fires no
  // focus event; the check that runs every 250 ms while it is in use notices that it can now be
  // typed into.
  box?.setAttribute("type", "text");
  await expect.element(label).toBeVisible();
  // The field goes while it has the focus. Where the browser sends no blur for that, the same
  // timer finds that it is no longer the active element and removes the label.
  place.replaceChildren();
  await vi.waitFor(() => expect(label.query()).toBeNull());
  styles.unmount("p");
});
