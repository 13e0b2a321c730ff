/*
 * Builds element trees with the SDK's own classes in a worker and compares the plain objects that
 * they serialize to. Each test starts a worker of its own, so handler numbers begin at 0 again and
 * the tests can call a handler by the number it must have got. Trees are read directly through
 * `_serialize`, while handlers are reached through the host, as the client would do it.
 */
import { expect, test } from "vitest";
import { startWorker } from "./testHost.ts";
import type { VirtualEl } from "./virtualEl.ts";

type Sdk = typeof import("./index.ts");

/**
 * The shape of an element on which nothing was set. It has no `styles`, because `_serialize`
 * leaves that key out while there are none; a row that sets styles adds it through `members`.
 */
const element = (tag: string, members: object = {}) => ({
  type: "element",
  tag,
  attrs: {},
  events: {},
  children: [],
  ...members,
});
const text = (value: string) => ({ type: "text", value });

// Each row has a name, the steps done on an empty `div`, and the members in which that `div` must
// then differ from an untouched one.
test.each<[string, (el: VirtualEl, sdk: Sdk) => unknown, object]>([
  ["an empty text leaves no child", (el) => el.appendText("old").setText(""), {}],
  ["a text can be empty", (el) => el.appendText(null), { children: [text("")] }],
  ["numbers are texts", (el) => el.setText(0), { children: [text("0")] }],
  ["classes add up", (el) => el.addClass("a").addClass("a b"), { attrs: { class: "a a b" } }],
  ["what is absent is the empty text", (el) => el.setAttr("hidden"), { attrs: { hidden: "" } }],
  ["styles", (el) => el.setStyle("color", "red").setStyle("top"), { styles: { color: "red", top: "" } }],
  [
    "`attr` wins over `cls`",
    (el) =>
      el.createEl("p", { cls: ["a", "b"], attr: { class: "c" } }, (child) => child.createSpan({ cls: "d" })),
    {
      children: [
        element("p", { attrs: { class: "c" }, children: [element("span", { attrs: { class: "d" } })] }),
      ],
    },
  ],
  [
    "the client's own elements",
    (el) => {
      // The ids end up as one attribute, joined by commas.
      el.createProfilesList((list) => list.setDids(["did:plc:a", "did:plc:b"]));
      el.createIcon().setIcon("pin");
    },
    {
      children: [
        element("plugin-profiles-list", { attrs: { dids: "did:plc:a,did:plc:b" } }),
        element("plugin-icon", { attrs: { icon: "pin" } }),
      ],
    },
  ],
  [
    "a toggle that is off has no `checked`",
    (el, sdk) => new sdk.ToggleComponent(el).setValue(true).setValue(false),
    { children: [element("toggle-switch", { attrs: { class: "setting-item-toggle" } })] },
  ],
  [
    "an option is selected by exactly its value",
    (el, sdk) =>
      new sdk.DropdownComponent(el)
        .addOptions({ 1: "One", 2: "Two" })
        .setValue("2")
        .setValue(1)
        .setValue("1"),
    {
      children: [
        element("select", {
          attrs: { class: "setting-item-dropdown" },
          children: [
            element("option", { attrs: { value: "1", selected: "" }, children: [text("One")] }),
            element("option", { attrs: { value: "2" }, children: [text("Two")] }),
          ],
        }),
      ],
    },
  ],
])("trees: %s", async (_name, build, expected) => {
  const { sdk } = await startWorker();
  // The class comes from the worker's bundle, not from an import: `appendChild` tests with
  // `instanceof`, which knows only the classes of its own bundle.
  const el = new sdk.VirtualEl("div");
  build(el, sdk);
  expect(el._serialize()).toEqual(element("div", expected));
});

test("only elements and texts can be children", async () => {
  const { sdk } = await startWorker();
  // The cast gets a plain string past the type check, as a plugin written in JavaScript could pass
  // one.
  expect(() => new sdk.VirtualEl("div").appendChild("text" as never)).toThrow(
    new TypeError("appendChild expects a VirtualEl or VirtualText instance"),
  );
});

test("controls hand their value on, and the last handler of an event counts", async () => {
  const { sdk, host } = await startWorker();
  const heard: unknown[] = [];
  const container = new sdk.VirtualEl("div");
  new sdk.Setting(container)
    .setName("Words")
    .addText((field) => field.onChange(() => heard.push("old")).onChange((value) => heard.push(value)))
    .addToggle((toggle) => toggle.onChange((isOn) => heard.push(isOn)));
  expect(container._serialize().children).toMatchObject([
    {
      children: [
        { children: [{ tag: "h2", children: [text("Words")] }, { tag: "p" }] },
        { children: [{}, {}] },
      ],
    },
  ]);
  // Numbers follow the order of registration: 0 is the text field's replaced handler, 1 the one
  // that took its place, 2 the toggle's.
  await host.call(1, { type: "change", target: { value: "rain" } });
  // An event without a value reaches the handler as the empty text, not as undefined.
  await host.call(1, { type: "change", target: {} });
  await host.call(2, { type: "change", target: { checked: true } });
  expect(heard).toEqual(["rain", "", true]);
});

test("a settings tab is built anew at every drawing", async () => {
  const { sdk, host } = await startWorker();
  const plugin = new sdk.Plugin();
  class Tab extends sdk.PluginSettingTab {
    override display() {
      this.containerEl.createEl("p", { text: "Hello" });
    }
  }
  const tab = new Tab(plugin).setName("Words");
  plugin.addSettingTab(tab);
  // The first drawing's answer is dropped on purpose. If `containerEl` were kept between drawings,
  // the second answer would hold two paragraphs.
  await host.call(0);
  expect(await host.call(0)).toMatchObject({
    value: element("div", { children: [element("p", { children: [text("Hello")] })] }),
  });
  // The host has no method of this name and answers with undefined, which is enough to settle the
  // promise.
  await tab.refresh();
  expect(host.list("register")).toMatchObject([{ target: "settingTab", name: "Words", displayHandlerId: 0 }]);
  expect(host.listCalls("refreshSettingTab")).toEqual([[{ reset: false }]]);
});
